import { JsonFile } from '../json-file';
import { Plugin } from '../plugin';

export interface PhoneNotification {
  id: number;
  title: string;
  body: string;
  schedule?: { at?: string };
  isExactNotification?: boolean;
  extra?: unknown;
}
/** Android keeps a planned notification after it has shown it, too. */
interface Planned extends PhoneNotification {
  hasRung?: boolean;
}
interface Several {
  notifications: PhoneNotification[];
}

/** The phone's notifications: those that show, and those that wait for their time. */
export class LocalNotifications extends Plugin {
  readonly name = 'LocalNotifications';
  override readonly patient = ['localNotificationActionPerformed'];
  /** The person's answer when they are asked. */
  permission: 'granted' | 'denied' = 'granted';
  /** Whether the phone's settings let the app ring at exact times. */
  exactAlarms: 'granted' | 'denied' = 'denied';
  readonly #answers = new JsonFile<string>(this.device.file('notification-permission.json'));
  readonly #planned = new JsonFile<Planned>(this.device.file('pending.json'));
  readonly #shown = new JsonFile<PhoneNotification>(this.device.file('notifications.json'));

  readonly methods = {
    checkPermissions: () => ({ display: this.#answers.get('display') ?? 'prompt' }),
    requestPermissions: () => {
      this.#answers.set('display', this.permission);
      return { display: this.permission };
    },
    schedule: ({ notifications }: Several) => {
      const byId = notifications.map((each): [string, Planned] => [String(each.id), each]);
      for (const [id] of byId) this.#shown.delete(id);
      this.#planned.setAll(byId.filter(([, { schedule }]) => schedule?.at));
      this.#shown.setAll(byId.filter(([, { schedule }]) => !schedule?.at));
      return { notifications: notifications.map(({ id }) => ({ id })) };
    },
    createChannel: () => {},
    checkExactNotificationSetting: () => ({ exact_alarm: this.exactAlarms }),
    /** The person allows it on the page of the phone's settings that this opens. */
    changeExactNotificationSetting: () => ({ exact_alarm: (this.exactAlarms = 'granted') }),
    getPending: () => ({ notifications: [...this.#planned.values()] }),
    cancel: ({ notifications }: { notifications: { id: number }[] }) => {
      for (const { id } of notifications) {
        this.#planned.delete(String(id));
        this.#shown.delete(String(id));
      }
    },
  };

  /** The person taps a notification. */
  tap(id: number): void {
    const notification = this.#shown.get(String(id));
    this.#shown.delete(String(id));
    this.emit('localNotificationActionPerformed', { actionId: 'tap', notification });
  }

  /** The notifications that the person sees on the phone, the oldest first. */
  get shown(): PhoneNotification[] {
    return [...this.#shown.values()];
  }
  get pending(): PhoneNotification[] {
    return [...this.#planned.values()].filter(({ hasRung }) => !hasRung);
  }

  /**
   * Lets time pass on the phone, whether the app is open or not. Returns the notifications that
   * were shown in the meantime.
   */
  ringUntil(moment: Date): PhoneNotification[] {
    const due = this.pending
      .filter(({ schedule }) => Date.parse(schedule!.at!) <= moment.getTime())
      .sort((a, b) => a.schedule!.at!.localeCompare(b.schedule!.at!));
    for (const each of due) {
      this.#planned.set(String(each.id), { ...each, hasRung: true });
      this.#shown.set(String(each.id), each);
    }
    return due;
  }
}
