import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import { reminderSettings } from '@/app/settings/reminding';
import { readyService } from '@/domain/push-services';
import { canShowNotifications } from '@/platform/notifications';

/** Whether this device can notify the person, by itself or through their push service. */
export const canNotify = async (): Promise<boolean> =>
  !!readyService(get(reminderSettings)) ||
  (settings.notifLocalEnabled.get() && canShowNotifications());
