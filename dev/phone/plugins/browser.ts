import { Plugin } from '../plugin';

/** The browser over the app. Here it is a tab of its own. */
export class Browser extends Plugin {
  readonly name = 'Browser';

  readonly methods = {
    open: ({ url }: { url?: string }) => {
      if (!url) throw new Error('Must provide a URL to open');
      this.device.tell({ browser: url });
    },
    close: () => this.device.tell({ browser: null }),
  };
}
