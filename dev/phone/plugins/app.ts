import { Plugin } from '../plugin';

/**
 * The app as the phone treats it: in the background or in front, with a back button, and opened by
 * links.
 */
export class App extends Plugin {
  readonly name = 'App';
  override readonly patient = ['appUrlOpen'];

  readonly methods = {
    exitApp: () => this.device.tell({ left: 'The app is closed.' }),
  };

  pause(): void {
    this.emit('pause');
    this.device.change({ visible: false });
    this.emit('appStateChange', { isActive: false });
  }

  resume(): void {
    this.device.change({ visible: true });
    this.emit('appStateChange', { isActive: true });
    this.emit('resume');
  }

  pressBack(canGoBack: boolean): void {
    this.emit('backButton', { canGoBack });
  }

  openLink(url: string): void {
    this.emit('appUrlOpen', { url });
  }
}
