import { existsSync, writeFileSync } from 'node:fs';
import { Plugin } from '../plugin';

const pathOf = (uri: string) => decodeURIComponent(uri.replace(/^file:\/\//, ''));

/** Downloads files without loading them into the page. */
export class FileTransfer extends Plugin {
  readonly name = 'FileTransfer';
  readonly methods = {
    downloadFile: async (options: {
      url: string;
      path: string;
      headers?: HeadersInit;
      /** Whether the page wants to know how much has arrived. */
      progress?: boolean;
    }) => {
      const response = await fetch(options.url, { headers: options.headers });
      if (!response.ok) throw new Error(`The server responded with HTTP ${response.status}.`);
      const content = Buffer.from(await response.arrayBuffer());
      const progress = { type: 'download', url: options.url, lengthComputable: true };
      for (const bytes of options.progress ? [Math.floor(content.length / 2), content.length] : [])
        this.emit('progress', { ...progress, bytes, contentLength: content.length });
      writeFileSync(this.device.file(pathOf(options.path)), content);
      return { path: options.path };
    },
  };
}

/** Opens a file with the app that the phone has for its type. */
export class FileOpener extends Plugin {
  readonly name = 'FileOpener';
  readonly opened: string[] = [];
  readonly methods = {
    open: ({ filePath }: { filePath: string }) => {
      if (!existsSync(this.device.file(pathOf(filePath)))) throw new Error('File not found');
      this.opened.push(pathOf(filePath).split('/').at(-1)!);
    },
  };
}
