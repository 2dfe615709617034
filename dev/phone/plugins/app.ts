import { Plugin } from '../plugin';

/** The app on its phone: put away, taken up again, its back button, the links that open it. */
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
