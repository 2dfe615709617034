import { JsonFile } from '../json-file';
import { Plugin } from '../plugin';

export interface PhoneNotification {
  id: number;
  title: string;
  body: string;
  schedule?: { at?: string };
}
interface Several {
  notifications: PhoneNotification[];
}

/** The phone's notifications: those that show, and those that wait for their time. */
export class LocalNotifications extends Plugin {
  readonly name = 'LocalNotifications';
  override readonly patient = ['localNotificationActionPerformed'];
  /** What the person says when they are asked. */
  permission: 'granted' | 'denied' = 'granted';
  readonly #answers = new JsonFile<string>(this.device.file('notification-permission.json'));
  readonly #pending = new JsonFile<PhoneNotification>(this.device.file('pending.json'));
  readonly #shown = new JsonFile<PhoneNotification>(this.device.file('notifications.json'));

  readonly methods = {
    checkPermissions: () => ({ display: this.#answers.get('display') ?? 'prompt' }),
    requestPermissions: () => {
      this.#answers.set('display', this.permission);
      return { display: this.permission };
    },
    schedule: ({ notifications }: Several) => {
      this.methods.cancel({ notifications });
      for (const each of notifications)
        (each.schedule?.at ? this.#pending : this.#shown).set(String(each.id), each);
      return { notifications: notifications.map(({ id }) => ({ id })) };
    },
    createChannel: () => {},
    getPending: () => ({ notifications: this.pending }),
    cancel: ({ notifications }: { notifications: { id: number }[] }) => {
      for (const { id } of notifications) {
        this.#pending.delete(String(id));
        this.#shown.delete(String(id));
      }
    },
  };

  /** The person taps one that shows. */
  tap(id: number): void {
    const notification = this.#shown.get(String(id));
    this.#shown.delete(String(id));
    this.emit('localNotificationActionPerformed', { actionId: 'tap', notification });
  }

  /** What the person finds on the phone, oldest first. */
  get shown(): PhoneNotification[] {
    return [...this.#shown.values()];
  }
  get pending(): PhoneNotification[] {
    return [...this.#pending.values()];
  }
}
