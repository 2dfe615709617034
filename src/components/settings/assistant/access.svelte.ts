import { get } from 'svelte/store';
import { showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { envLocks, settings } from '@/app/settings';
import { askModel, isRunAtHome } from '@/assistant';
import { normalizeModelId } from '@/assistant/models';
import { SECOND } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { noLongerThan } from '@/platform/pause';
import { secretsStored } from '@/platform/secrets';
import { keyAfter, modelAfter } from './models';

const { aiApiKey, aiKeyVerified, aiKnownKeys, aiModel, aiProvider } = settings;

/** The access to the model, and the result of its last test. */
class Access {
  isTesting = $state(false);
  error = $state('');
  #tests = 0;

  /** Runs when the section opens. */
  begin = () => {
    if (aiKeyVerified.get()) this.#remember(aiProvider.get(), aiApiKey.get());
    if (!isRunAtHome(aiProvider.get())) aiModel.set(normalizeModelId(aiModel.get()));
    this.#forgetTest();
  };

  chooseProvider = (next: string) => {
    const before = aiProvider.get();
    aiApiKey.set(keyAfter(aiKnownKeys.get(), before, next, aiApiKey.get()));
    aiModel.set(modelAfter(next, aiModel.get()));
    aiProvider.set(next);
    this.#forgetTest();
  };

  chooseModel = (model: string) => {
    aiModel.set(model.trim());
    this.#forgetTest();
  };

  /** Stores the text of a field when the person leaves it. If it has changed, the access is tested. */
  keep = (store: typeof aiApiKey, text: string) => {
    if (text === store.get()) return;
    store.set(text);
    void this.test();
  };

  #forgetTest(): void {
    this.#tests += 1;
    this.isTesting = false;
    this.error = '';
    aiKeyVerified.set(false);
  }

  #remember(provider: string, key: string): void {
    if (key) aiKnownKeys.update((known) => ({ ...known, [provider]: key }));
  }

  /**
   * Called after a test that has shown that the key belongs to the previous provider. The key is
   * removed from the field then.
   */
  #takeBack(from: string): void {
    const to = aiProvider.get();
    if (to !== from) aiApiKey.set(keyAfter(aiKnownKeys.get(), from, to, aiApiKey.get()));
  }

  test = async () => {
    const [provider, key] = [aiProvider.get(), aiApiKey.get()];
    const isOurs = !get(envLocks).ai;
    this.#forgetTest();
    const turn = this.#tests;
    if (isOurs && !key.trim()) {
      this.error = translate('settings_kivo.toast.incomplete');
      return;
    }
    this.isTesting = true;
    try {
      const reply = await askModel({
        system: 'You are a test bot. Reply with exactly one short word.',
        messages: [{ role: 'user', text: 'Say "hi" in one word.' }],
      });
      if (!reply.trim()) throw new Error(translate('settings_kivo.toast.empty_response'));
      // Whoever reads that all is well may close the page at once.
      await noLongerThan(SECOND, secretsStored());
      if (isOurs) this.#remember(provider, key);
      if (turn !== this.#tests) return this.#takeBack(provider);
      aiKeyVerified.set(true);
      showSuccess(translate('settings_kivo.toast.connected'));
    } catch (error) {
      // The fields have changed since this test began.
      if (turn !== this.#tests) return;
      this.error = explain(error) || translate('settings_kivo.toast.test_failed');
      showError(this.error);
    }
    this.isTesting = false;
  };
}

export const kivoAccess = new Access();
