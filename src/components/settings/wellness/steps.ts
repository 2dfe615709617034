import { services } from '@/app/runtime/services';
import type { TextKey } from '@/i18n';

/** A step that people have to take on a provider's website before they can connect. */
interface Step {
  text: TextKey;
  /** The address of the page for this step. */
  page?: string;
  /** What people have to enter there. */
  enter?: 'address' | 'scopes';
  /** Another instruction, for people who are led back to "localhost". */
  onLocalhost?: TextKey;
}

const at = (path: string) => `${services.googleConsole}${path}`;

export const SET_UP_STEPS: Readonly<Record<'fitbit' | 'withings', readonly Step[]>> = {
  withings: [
    { text: 'settings_wellness.set_up.withings.create', page: services.withingsDashboard },
    {
      text: 'settings_wellness.set_up.withings.address',
      enter: 'address',
      onLocalhost: 'settings_wellness.set_up.withings.localhost',
    },
    { text: 'settings_wellness.set_up.withings.paste' },
  ],
  fitbit: [
    { text: 'settings_wellness.set_up.fitbit.project', page: at('/projectcreate') },
    {
      text: 'settings_wellness.set_up.fitbit.enable',
      page: at('/apis/library/health.googleapis.com'),
    },
    { text: 'settings_wellness.set_up.fitbit.branding', page: at('/auth/branding') },
    { text: 'settings_wellness.set_up.fitbit.audience', page: at('/auth/audience') },
    { text: 'settings_wellness.set_up.fitbit.scopes', page: at('/auth/scopes'), enter: 'scopes' },
    { text: 'settings_wellness.set_up.fitbit.client', page: at('/auth/clients'), enter: 'address' },
    { text: 'settings_wellness.set_up.fitbit.paste' },
  ],
};
