import { Plugin } from '../plugin';

/** The lines with the clock and the battery, which lie over the page. */
export class SystemBars extends Plugin {
  readonly name = 'SystemBars';
  /** "DARK" means that they are light, because the page is dark. */
  style = 'DEFAULT';
  readonly methods = {
    setStyle: ({ style }: { style: string }) => void (this.style = style),
  };
}
