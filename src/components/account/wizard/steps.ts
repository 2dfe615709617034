import type { Component } from 'svelte';
import { get } from 'svelte/store';
import { envLocks } from '@/app/settings';
import { hasReleases, setServerUpdateCheck } from '@/app/updates/check';
import { noteOffNoticeSeen, setAutoCheck } from '@/app/updates/stored-state';
import { refusedWeight } from '@/components/ui/weight-limits';
import { dailyCalories } from '@/domain/first-goals';
import type { TextKey } from '@/i18n';
import { requestPermission } from '@/platform/notifications';
import { openAccount } from './account';
import type { Answers } from './answers.svelte';
import { type AnswerProblem, refusedBirth, refusedHeight } from './limits';
import { settingsOfServices } from './services';
import AccountStep from './steps/AccountStep.svelte';
import ActivityStep from './steps/ActivityStep.svelte';
import BirthStep from './steps/BirthStep.svelte';
import GenderStep from './steps/GenderStep.svelte';
import HeightStep from './steps/HeightStep.svelte';
import NameStep from './steps/NameStep.svelte';
import NoticesStep from './steps/NoticesStep.svelte';
import ServicesStep from './steps/ServicesStep.svelte';
import SummaryStep from './steps/SummaryStep.svelte';
import TargetStep from './steps/TargetStep.svelte';
import UnitsStep from './steps/UnitsStep.svelte';
import UpdatesStep from './steps/UpdatesStep.svelte';
import WeightStep from './steps/WeightStep.svelte';
import WelcomeStep from './steps/WelcomeStep.svelte';
import type { Wizard } from './wizard.svelte';

export interface WizardStep {
  title: TextKey;
  /** `{unit}` in this text is the unit of the person's weight. */
  text: TextKey | ((wizard: Wizard) => TextKey);
  /** Whether the step shows the app's logo. */
  hasLogo?: true;
  View: Component<{ wizard: Wizard }>;
  isThere?: (wizard: Wizard) => boolean;
  /** Whether the step's answer is complete, so that the person may go on. */
  isReady?: (answers: Answers) => boolean;
  /** Returns why the answer can't be right. The person stays on the step then. */
  refuses?: (answers: Answers) => AnswerProblem;
  /** The settings that follow from the answer. They are stored at the end of the wizard. */
  keeps?: (answers: Answers) => Record<string, unknown>;
  /** Whether these settings are stored as soon as the person leaves the step. */
  isKeptAtOnce?: true;
  /** What the app works out from all answers. Goals that the person has chosen already stay. */
  guesses?: (answers: Answers) => Record<string, unknown>;
  /**
   * Runs when the person leaves the step. A promise says whether they may go on, and its error is
   * shown.
   */
  leave?: (answers: Answers) => void | Promise<boolean>;
}

const account: Pick<WizardStep, 'View' | 'isReady' | 'leave'> = {
  View: AccountStep,
  isReady: ({ wantsAccount, username, password, repeated }) =>
    !wantsAccount || (!!username.trim() && !!password.trim() && password === repeated),
  leave: (answers) => (answers.wantsAccount ? openAccount(answers) : undefined),
};

/** All steps, in their order. */
export const WIZARD_STEPS: readonly WizardStep[] = [
  {
    ...account,
    title: 'wizard.usermgmt.create_account_title',
    text: 'wizard.usermgmt.create_account_desc',
    isThere: ({ isNew, hasAccounts }) => isNew && !hasAccounts,
  },
  {
    ...account,
    title: 'wizard.usermgmt.multi_user_title',
    text: 'wizard.usermgmt.multi_user_desc',
    isThere: ({ way, isNew, hasAccounts }) => way === 'web' && !isNew && !hasAccounts,
  },
  { title: 'wizard.welcome.title', text: 'wizard.welcome.desc', hasLogo: true, View: WelcomeStep },
  {
    title: 'wizard.name.title',
    text: 'wizard.name.desc',
    View: NameStep,
    // With an account the person has a name already.
    isThere: ({ hasAccounts, answers }) => !hasAccounts && !answers.wantsAccount,
    keeps: ({ name }) => (name.trim() ? { localUserName: name.trim() } : {}),
  },
  {
    title: 'wizard.units.title',
    text: 'wizard.units.desc',
    View: UnitsStep,
    isReady: ({ system }) => !!system,
  },
  {
    title: 'wizard.gender.title',
    text: 'wizard.gender.desc',
    View: GenderStep,
    isReady: ({ gender }) => !!gender,
    keeps: ({ person }) => ({ gender: person.gender }),
  },
  {
    title: 'wizard.dob.title',
    text: 'wizard.dob.desc',
    View: BirthStep,
    refuses: refusedBirth,
    keeps: ({ person }) => ({ dob: person.birthDate }),
  },
  {
    title: 'wizard.height.title',
    text: 'wizard.height.desc',
    View: HeightStep,
    refuses: refusedHeight,
    keeps: ({ person }) => ({ height_cm: person.heightCm }),
  },
  {
    title: 'wizard.weight.title',
    text: 'wizard.weight.desc',
    View: WeightStep,
    refuses: (answers) => refusedWeight(answers.person.weightKg, answers.unit),
    keeps: ({ person }) => ({ weight_kg: person.weightKg }),
  },
  {
    title: 'wizard.target.title',
    text: 'wizard.target.desc',
    View: TargetStep,
    refuses: (answers) => refusedWeight(answers.person.targetKg, answers.unit),
    keeps: ({ person }) => ({ target_weight: person.targetKg }),
  },
  {
    title: 'wizard.activity.title',
    text: 'wizard.activity.desc',
    View: ActivityStep,
    isReady: ({ activity }) => !!activity,
    keeps: ({ person }) => ({ activity: person.activity }),
  },
  {
    title: 'wizard.integrations.title',
    text: 'wizard.integrations.desc',
    View: ServicesStep,
    keeps: ({ typed, skipped }) =>
      settingsOfServices({ typed, skipped, isLocked: get(envLocks).ai }),
    isKeptAtOnce: true,
  },
  {
    title: 'wizard.notifications.title',
    text: 'wizard.notifications.desc',
    View: NoticesStep,
    keeps: ({ isNotified, notices }) =>
      isNotified
        ? {
            notifLocalEnabled: true,
            ...Object.fromEntries(Object.entries(notices).filter(([, on]) => on)),
          }
        : {},
    isKeptAtOnce: true,
    leave: ({ isNotified }) => void (isNotified && requestPermission().catch(() => {})),
  },
  {
    title: 'wizard.updates.title',
    // A phone alone checks for updates itself, without a server.
    text: ({ way }) => (way === 'phone alone' ? 'updates.auto_check_desc' : 'wizard.updates.desc'),
    View: UpdatesStep,
    isThere: hasReleases,
    leave({ checksForUpdates }) {
      setAutoCheck(checksForUpdates);
      noteOffNoticeSeen();
      void setServerUpdateCheck(checksForUpdates);
    },
  },
  {
    title: 'wizard.summary.title',
    text: 'wizard.summary.desc',
    View: SummaryStep,
    guesses: ({ goals }) => ({
      tdee: goals.expenditure,
      'goals.calories': dailyCalories(goals.energy),
      ...(goals.waterMl && { waterGoalMl: goals.waterMl }),
    }),
  },
];
