/*
 * Tells the page whether the device is online. `turn` changes the surroundings before it emits,
 * because `status` is read from them.
 */
import { Plugin } from '../plugin';

export class Network extends Plugin {
  readonly name = 'Network';

  readonly methods = { getStatus: () => this.status };

  get status() {
    const connected = this.device.surroundings.online;
    return { connected, connectionType: connected ? 'wifi' : 'none' };
  }

  turn(online: boolean): void {
    this.device.change({ online });
    this.emit('networkStatusChange', this.status);
  }
}
