import { showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { readServerConfig, sendTestMail, writeServerConfig } from '@/data/api/household';
import { translate } from '@/i18n';

/** The server sends this in place of a stored password. */
const MASK = '••••••••';

/** The mail settings of the server, and their test. */
export class MailPanel {
  host = $state('');
  port = $state('587');
  tls = $state(false);
  user = $state('');
  password = $state('');
  from = $state('');

  /**
   * Whether the settings were read. Before that nothing may be saved, because the empty form would
   * overwrite them.
   */
  isLoaded = $state(false);
  error = $state('');
  saving = $state<'' | 'saving' | 'saved'>('');
  test = $state<'' | 'testing' | 'ok' | 'fail'>('');
  sentTo = $state('');

  get hasStoredPassword(): boolean {
    return this.password === MASK;
  }
  get isReady(): boolean {
    return !!this.host && !!this.from;
  }

  async load(): Promise<void> {
    this.error = '';
    try {
      const config = await readServerConfig();
      const text = (key: string) => String(config[key] ?? '');
      this.host = text('smtp_host');
      this.port = text('smtp_port') || '587';
      this.tls = text('smtp_secure') === 'true';
      this.user = text('smtp_user');
      this.password = text('smtp_pass');
      this.from = text('smtp_from');
      this.isLoaded = true;
    } catch (error) {
      this.error = explain(error);
    }
  }

  /** Returns the settings to save. The password is left out unless another one was typed. */
  #form(): Record<string, string> {
    return {
      smtp_host: this.host,
      smtp_port: String(this.port ?? ''),
      smtp_secure: String(this.tls),
      smtp_user: this.user,
      ...(this.password && !this.hasStoredPassword && { smtp_pass: this.password }),
      smtp_from: this.from,
    };
  }

  async save(): Promise<void> {
    if (!this.isLoaded || this.saving === 'saving') return;
    this.saving = 'saving';
    try {
      for (const [key, value] of Object.entries(this.#form())) await writeServerConfig(key, value);
      this.saving = 'saved';
      setTimeout(() => this.saving === 'saved' && (this.saving = ''), 2000);
    } catch (error) {
      this.saving = '';
      showError(explain(error));
    }
  }

  /** Sends a test mail with the settings in the form, whether they are saved or not. */
  async sendTest(to: string): Promise<void> {
    this.test = 'testing';
    this.sentTo = '';
    try {
      const answer = await sendTestMail({ ...this.#form(), to });
      this.sentTo = answer?.to || to;
      this.test = 'ok';
      showSuccess(translate('settings_email.toast.test_sent', { recipient: this.sentTo }));
    } catch (error) {
      this.test = 'fail';
      const { reason, status } = error instanceof ServerError ? error : {};
      const text = reason ?? (status && translate('settings_email.toast.http_prefix', { status }));
      const detail = text || explain(error);
      showError(translate('settings_email.toast.test_failed_prefix', { detail }));
    }
  }
}
