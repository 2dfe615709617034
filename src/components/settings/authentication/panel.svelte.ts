/*
 * Loads the sign-in providers, edits one at a time as a draft, and switches password login. The
 * draft is separate from the list, which changes only when loadData reads it again, as saving and
 * deleting do once the server has accepted. Those two and the discovery test go through run,
 * inherited from Sending, while loading and the password switch catch their own errors. A failed
 * load ends in problem, and a refused change in a toast.
 */
import { confirmDialog, showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { refusalText } from '@/components/account/refusal';
import { Sending } from '@/components/ui/sending.svelte';
import {
  allowPasswordLogin,
  createProvider,
  newRedirectUri,
  readProviders,
  removeProvider,
  testProvider,
  updateProvider,
  type OidcDiscoveryResult,
  type OidcProvider,
  type ProviderFields,
} from '@/data/api/sign-in-providers';
import { translate, type TextKey } from '@/i18n';
import { CUSTOM_PRESET, detectPreset, presetOf } from './presets';

/** A provider that is being edited. A new one has no id yet. */
export type ProviderDraft = ProviderFields & Partial<Pick<OidcProvider, 'id' | 'env_locked'>>;

/**
 * An empty name falls back to the address too, which ?? wouldn't do.
 */
export const providerName = ({ display_name, issuer_url }: ProviderFields) =>
  display_name || issuer_url;

/** The sign-in providers of the server, and what administrators do with them. */
export class AuthenticationPanel extends Sending {
  /** Undefined until the server has answered. */
  providers = $state.raw<OidcProvider[]>();
  /** Why the providers could not be loaded. */
  problem = $state('');
  isPasswordLogin = $state(true);
  draft = $state<ProviderDraft>();
  presetId = $state(CUSTOM_PRESET.id);
  result = $state.raw<OidcDiscoveryResult>();

  async loadData(): Promise<void> {
    try {
      const { providers = [], enable_email_password_login } = await readProviders();
      this.providers = providers;
      // Only an explicit false turns this off, so an answer without the field counts as allowed.
      this.isPasswordLogin = enable_email_password_login !== false;
      this.problem = '';
    } catch (error) {
      // The list and the password flag keep their last values, so a failed reload doesn't empty
      // the screen.
      this.problem = explain(error);
    }
  }

  async testDiscovery(id: number): Promise<void> {
    this.result = undefined;
    await this.run(async () => {
      // A failed request becomes a result with ok: false, so it is shown in the same place as a
      // failed discovery.
      this.result = await testProvider(id).catch((error) => ({ ok: false, error: explain(error) }));
    });
  }

  async deleteProvider(provider: OidcProvider): Promise<void> {
    const isSure = await confirmDialog({
      title: translate('settings_auth.providers.delete_title'),
      message: translate('settings_auth.confirm.delete_provider', { name: providerName(provider) }),
      confirmText: translate('settings_auth.providers.delete_title'),
      dangerous: true,
    });
    if (!isSure) return;
    await this.#attempt('common.errors.delete_failed', async () => {
      await removeProvider(provider.id);
      // Only the draft of the deleted provider is closed. A new draft has no id and therefore
      // stays open.
      if (this.draft?.id === provider.id) this.closeEditor();
      showSuccess(translate('settings_auth.toast.provider_deleted'));
      await this.loadData();
    });
  }

  async setPasswordLogin(): Promise<void> {
    const wanted = !this.isPasswordLogin;
    // Only turning passwords off needs an active provider. It is also refused while the list
    // hasn't been loaded.
    if (!wanted && !this.providers?.some(({ is_active }) => is_active))
      return showError(translate('settings_auth.toast.need_active_provider'));
    const isSure =
      wanted ||
      (await confirmDialog({
        title: translate('settings_auth.password_login.label'),
        message: translate('settings_auth.confirm.disable_password'),
        dangerous: true,
      }));
    if (!isSure) return;
    try {
      // The flag follows the server's answer and not the wish. If the request throws, the old
      // value stays.
      this.isPasswordLogin = !!(await allowPasswordLogin(wanted)).enable_email_password_login;
      const now = this.isPasswordLogin ? 'enabled' : 'disabled';
      showSuccess(translate(`settings_auth.toast.password_login_${now}`));
    } catch (error) {
      showError(refusalText(error, 'common.errors.save_failed'));
    }
  }

  /**
   * The draft gets no id, which later makes saveProvider create a provider instead of updating
   * one.
   */
  startNewProvider(): void {
    this.#open(CUSTOM_PRESET.id, {
      ...CUSTOM_PRESET.defaults,
      issuer_url: '',
      client_id: '',
      client_secret: '',
      redirect_uris: [newRedirectUri()],
      admin_group_value: '',
      auto_link_verified_email: 1,
      auto_register_new_users: 0,
      is_active: 1,
    });
  }
  editProvider(provider: OidcProvider): void {
    // The array is copied, so that editing addresses in the form doesn't change the provider in
    // the list.
    const redirect_uris = [...(provider.redirect_uris ?? [])];
    this.#open(detectPreset(provider), { ...provider, client_secret: '', redirect_uris });
  }
  closeEditor(): void {
    this.draft = undefined;
    this.result = undefined;
  }

  /** Replaces the content of the form by the usual values for a product. */
  applyPreset(id: string): void {
    // Presets apply only to new providers. Choosing the current one again does nothing, so a name
    // changed from "Keycloak" to "At home" isn't reset.
    if (!this.draft || this.draft.id !== undefined || id === this.presetId) return;
    this.presetId = id;
    Object.assign(this.draft, presetOf(id).defaults);
  }

  async saveProvider(): Promise<void> {
    if (this.busy || !this.draft) return;
    // The snapshot is a plain copy of the reactive draft. The id and the secret are taken out
    // because they are handled separately below.
    const { id, client_secret, ...fields } = $state.snapshot(this.draft) as ProviderDraft;
    if (!fields.issuer_url.trim() || !fields.client_id.trim())
      return showError(translate('settings_auth.toast.issuer_client_required'));
    if (!fields.redirect_uris.some(Boolean))
      return showError(translate('settings_auth.toast.redirect_required'));
    await this.#attempt('common.errors.save_failed', async () => {
      // An empty secret is left out, so that the server keeps the stored one.
      if (id === undefined) await createProvider({ ...fields, client_secret });
      else await updateProvider(id, client_secret ? { ...fields, client_secret } : fields);
      const done = id === undefined ? 'created' : 'updated';
      showSuccess(translate(`settings_auth.toast.provider_${done}`));
      // This comes after the request, so a refused save leaves the form filled in.
      this.draft = undefined;
      // loadData catches its own errors, so a failed reload isn't reported as a failed save.
      await this.loadData();
    });
  }

  /**
   * Clears the last discovery result as well, since it may belong to another provider.
   */
  #open(presetId: string, draft: ProviderDraft): void {
    this.presetId = presetId;
    this.draft = draft;
    this.result = undefined;
  }

  /**
   * If a request in work throws, the steps after it are skipped and the refusal is shown as a
   * toast.
   */
  #attempt = (otherwise: TextKey, work: () => Promise<void>) =>
    this.run(work, (error) => showError(refusalText(error, otherwise)));
}
