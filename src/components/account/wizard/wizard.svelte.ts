import { get } from 'svelte/store';
import { getWay } from '@/app/runtime';
import { setupRequired, userMgmtActive } from '@/app/session';
import { getSetting, guessSettings, settingTable, type SettingKey } from '@/app/settings';
import { getAutoCheck, setAutoCheck } from '@/app/updates/stored-state';
import { bulkSet, loadAuthState } from '@/data/account';
import { Answers } from './answers.svelte';
import { keepProgress, storedProgress } from './progress';
import { WIZARD_STEPS, type WizardStep } from './steps';

/**
 * Stores what the wizard leads to. Nobody has chosen the look and the computed goals, so an import
 * may replace them.
 */
function keepAll(answers: Record<string, unknown> = {}, guesses: Record<string, unknown> = {}) {
  guessSettings({ bannerStyle: 'gradient', ...guesses });
  void bulkSet({ ...answers, setupComplete: true });
}

/** Leads through the steps, and keeps the answers. */
export class Wizard {
  readonly answers = new Answers();
  readonly way = getWay();
  /** Whether this is a new server, which nobody has used before. */
  readonly isNew = this.way === 'web' && get(setupRequired);
  hasAccounts = $state(get(userMgmtActive));

  readonly steps = $derived(WIZARD_STEPS.filter(({ isThere }) => isThere?.(this) ?? true));
  step = $state.raw<WizardStep>(WIZARD_STEPS[0]!);
  /** The index of the current step, or −1 if the step no longer applies. */
  readonly place = $derived(this.steps.indexOf(this.step));
  readonly isReady = $derived(this.step.isReady?.(this.answers) ?? true);
  /**
   * On a new server the first account can't be skipped, because without one everybody can use the
   * server.
   */
  readonly mayBeSkipped = $derived(!this.isNew || this.hasAccounts);

  /** 1 after a step forward, −1 after a step back. */
  direction = $state(1);
  /** Whether the person is asked if they want to skip the rest. */
  isLeaving = $state(false);
  isBusy = $state(false);
  error = $state('');
  isDone = $state(false);
  readonly #before = new WeakMap<WizardStep, Record<string, unknown>>();

  constructor() {
    this.answers.wantsAccount = this.isNew;
    const stored = storedProgress();
    if (stored) this.answers.restore(stored.answers);
    this.step = this.steps.find(({ title }) => title === stored?.step) ?? this.steps[0]!;
  }

  #isOver = false;
  #end(): void {
    this.#isOver = true;
    keepProgress(null);
  }

  /** Stores how far the person has come. */
  keep(): void {
    if (!this.#isOver) keepProgress({ step: this.step.title, answers: this.answers.stored });
  }

  /**
   * Gives the browser's back button its usual meaning again. `WizardPage` sets this while it holds
   * the page.
   */
  releasePage = async () => {};
  /** Replaces the wizard in the history, so that going back doesn't lead to it again. */
  openDiary = async () => {
    await this.releasePage();
    location.replace('#/');
  };

  #move(direction: 1 | -1): void {
    this.direction = direction;
    this.error = '';
    this.step = this.steps[this.place + direction]!;
  }

  back(): void {
    if (!this.isBusy && this.place > 0) this.#move(-1);
  }

  async advance(): Promise<void> {
    if (this.isBusy || this.isDone || !this.isReady) return;
    const refusal = this.step.refuses?.(this.answers) ?? null;
    this.error = refusal ?? '';
    if (refusal !== null || !(await this.#leave())) return;
    if (this.place < this.steps.length - 1) this.#move(1);
    else this.#finish();
  }

  /** Settings are stored on this device first, so only a new account has to wait for the server. */
  async #leave(): Promise<boolean> {
    const { step, answers } = this;
    if (step.isKeptAtOnce) this.#keepNow(step);
    const leaving = step.leave?.(answers);
    if (!leaving) return true;
    this.error = '';
    this.isBusy = true;
    try {
      return await leaving;
    } catch (error) {
      this.error = (error as Error).message;
      return false;
    } finally {
      this.isBusy = false;
      this.hasAccounts = get(userMgmtActive);
    }
  }

  /**
   * Stores the step's settings at once. If the person changes the answer later, settings that are
   * no longer part of it get their former value back.
   */
  #keepNow(step: WizardStep): void {
    const chosen = step.keeps!(this.answers);
    const before = this.#before.get(step) ?? {};
    for (const key of Object.keys(chosen) as SettingKey[])
      if (!(key in before)) before[key] = getSetting(key, settingTable[key].fallback);
    this.#before.set(step, before);
    void bulkSet({ ...before, ...chosen });
  }

  #finish(): void {
    const fromSteps = (part: 'keeps' | 'guesses') =>
      Object.assign({}, ...this.steps.map((step) => step[part]?.(this.answers)));
    keepAll(fromSteps('keeps'), fromSteps('guesses'));
    // Without an account the person's name comes from the settings, which have changed.
    if (!this.hasAccounts) void loadAuthState();
    this.isDone = true;
    this.#end();
  }

  skip(): void {
    // Stores the default. Without a stored value the person would count as somebody who has used
    // the app since before this question existed.
    setAutoCheck(getAutoCheck());
    keepAll();
    this.#end();
    void this.openDiary();
  }
}
