import { existsSync, writeFileSync } from 'node:fs';
import { Plugin } from '../plugin';

const pathOf = (uri: string) => decodeURIComponent(uri.replace(/^file:\/\//, ''));

/** Fetches files without holding them in the page. */
export class FileTransfer extends Plugin {
  readonly name = 'FileTransfer';
  readonly methods = {
    downloadFile: async (options: {
      url: string;
      path: string;
      headers?: HeadersInit;
      /** Whether the page wants to hear how far it is. */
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

/** Hands a file to whatever on the phone opens its kind. */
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
