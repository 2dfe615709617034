/*
 * Describes the assistant's settings as a single card. Whether the assistant is on comes from the
 * locks if they cover it, and otherwise from the stored setting. Most rows follow from that, and
 * those for voice and trigger words also need quickLogEnabled.
 */
import type { TextKey } from '@/i18n';
import type { Condition, Group } from '../section';

const LANGUAGES =
  `en-US en-GB it-IT es-ES es-MX fr-FR de-DE pt-BR pt-PT nl-NL pl-PL ru-RU sv-SE da-DK
  nb-NO fi-FI cs-CZ tr-TR ja-JP ko-KR zh-CN zh-TW hi-IN ar-SA`.split(/\s+/);
/**
 * The code 'pt-BR' gives a key ending in 'pt_BR', and 'auto' stays as it is. Because of the cast,
 * the compiler doesn't notice a missing text.
 */
const nameOf = (language: string) =>
  `settings_kivo.voice_langs.${language.replace('-', '_')}` as TextKey;

/**
 * If locks.ai is true and locks.ai_enabled is false, this is false even when aiEnabled is stored
 * as true.
 */
const isOn: Condition = ({ locks, settings }) => (locks.ai ? locks.ai_enabled : settings.aiEnabled);
const listens: Condition = (facts) => isOn(facts) && facts.settings.quickLogEnabled;

export const assistant: readonly Group[] = [
  {
    rows: [
      {
        load: () => import('../assistant/Locked.svelte'),
        names: [],
        when: ({ locks }) => locks.ai,
      },
      { load: () => import('../assistant/Status.svelte'), names: [], when: isOn },
      {
        key: 'aiEnabled',
        label: 'settings_kivo.labels.enable',
        // Undefined leaves the switch free, while false fixes it as off.
        fixed: ({ locks }) => (locks.ai ? locks.ai_enabled : undefined),
      },
      {
        load: () => import('../assistant/Model.svelte'),
        names: ['settings_kivo.labels.provider', 'settings_kivo.labels.model'],
        when: isOn,
      },
      {
        load: () => import('../assistant/Key.svelte'),
        names: ['settings_kivo.labels.api_key', 'settings_kivo.labels.base_url'],
        when: (facts) => isOn(facts) && !facts.locks.ai,
      },
      {
        key: 'aiAssistantName',
        label: 'settings_kivo.labels.assistant_name',
        placeholder: 'settings_kivo.labels.assistant_name_ph',
        when: isOn,
      },
      { key: 'quickLogEnabled', label: 'settings_kivo.labels.smart_log', when: isOn },
      {
        key: 'smartLogVoiceLang',
        label: 'settings_kivo.labels.voice_lang',
        options: Object.fromEntries(['auto', ...LANGUAGES].map((one) => [one, nameOf(one)])),
        when: listens,
      },
      { load: () => import('../assistant/TriggerWords.svelte'), names: [], when: listens },
      {
        key: 'activityAutoEstimate',
        label: 'settings_kivo.labels.activity_estimate',
        // The diary's settings have the switch for diaryShowActivity, so changing it there shows
        // or hides this row.
        when: (facts) => isOn(facts) && facts.settings.diaryShowActivity,
      },
      { key: 'aiGoalInsights', label: 'settings_kivo.labels.goal_insights', when: isOn },
    ],
  },
];
