import { get } from 'svelte/store';
import { getWay } from '@/app/runtime';
import { setupRequired, userMgmtActive } from '@/app/session';
import { getSetting, settingTable, type SettingKey } from '@/app/settings';
import { getAutoCheck, setAutoCheck } from '@/app/updates/kept';
import { bulkSet, loadAuthState } from '@/data/account';
import { Answers } from './answers.svelte';
import { STEPS, type Step } from './steps';

const OVER = { setupComplete: true, bannerStyle: 'gradient' };

/** The diary takes the wizard's place: going back from there leads to what was before both. */
export const openDiary = () => location.replace('#/');

/** Leads through the steps, and keeps what was answered. */
export class Wizard {
  readonly answers = new Answers();
  readonly way = getWay();
  /** Nobody had used the server before. */
  readonly isNew = this.way === 'web' && get(setupRequired);
  hasAccounts = $state(get(userMgmtActive));

  readonly steps = $derived(STEPS.filter(({ isThere }) => isThere?.(this) ?? true));
  step = $state.raw<Step>(STEPS[0]!);
  /** −1 once what was asked there has been settled for good. */
  readonly place = $derived(this.steps.indexOf(this.step));
  readonly isReady = $derived(this.step.isReady?.(this.answers) ?? true);
  /** An account comes first on a new server: it is open to everybody until then. */
  readonly mayBeSkipped = $derived(!this.isNew || this.hasAccounts);

  /** 1 or −1: where the last move went. */
  direction = $state(1);
  /** They are asked whether they mean to skip all. */
  isLeaving = $state(false);
  isBusy = $state(false);
  error = $state('');
  isDone = $state(false);
  readonly #before = new WeakMap<Step, Record<string, unknown>>();

  constructor() {
    this.answers.wantsAccount = this.isNew;
    this.step = this.steps[0]!;
  }

  #move(direction: 1 | -1): void {
    this.direction = direction;
    this.error = '';
    this.step = this.steps[this.place + direction]!;
  }

  back(): void {
    if (!this.isBusy && this.place > 0) this.#move(-1);
  }

  async advance(): Promise<void> {
    if (this.isBusy || this.isDone || !this.isReady || !(await this.#leave())) return;
    if (this.place < this.steps.length - 1) this.#move(1);
    else this.#finish();
  }

  /** Settings are kept here first, so only an account has to wait for the server. */
  async #leave(): Promise<boolean> {
    const { step, answers } = this;
    if (step.isKeptAtOnce) this.#keepNow(step);
    const left = step.leave?.(answers);
    if (!left) return true;
    this.error = '';
    this.isBusy = true;
    try {
      return await left;
    } catch (error) {
      this.error = (error as Error).message;
      return false;
    } finally {
      this.isBusy = false;
      this.hasAccounts = get(userMgmtActive);
    }
  }

  /** Whoever comes back to a step and takes a choice back has what was set before it. */
  #keepNow(step: Step): void {
    const chosen = step.keeps!(this.answers);
    const before = this.#before.get(step) ?? {};
    for (const key of Object.keys(chosen) as SettingKey[])
      if (!(key in before)) before[key] = getSetting(key, settingTable[key].fallback);
    this.#before.set(step, before);
    void bulkSet({ ...before, ...chosen });
  }

  #finish(): void {
    const kept = this.steps.map(({ keeps }) => keeps?.(this.answers));
    void bulkSet(Object.assign({}, ...kept, OVER));
    // Who has no account is described by settings.
    if (!this.hasAccounts) void loadAuthState();
    this.isDone = true;
  }

  skip(): void {
    // Who was not asked about newer versions is no old user, who always heard of them.
    setAutoCheck(getAutoCheck());
    void bulkSet(OVER);
    openDiary();
  }
}
