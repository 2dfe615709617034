import { Plugin } from '../plugin';

interface Shared {
  title?: string;
  text?: string;
  url?: string;
  dialogTitle?: string;
}

/**
 * The sheet that offers something to other apps. Nobody chooses one here, so it is kept for tests.
 */
export class Share extends Plugin {
  readonly name = 'Share';
  readonly shared: Shared[] = [];

  readonly methods = {
    canShare: () => ({ value: true }),
    share: (options: Shared) => {
      if (!options.text && !options.url) throw new Error('Must provide a URL or Message or files');
      this.shared.push(options);
      return { activityType: '' };
    },
  };
}
