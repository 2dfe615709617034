/*
 * Describes the sections about the app and its data. The notifications are given as groups of
 * rows, in which the search finds the labels itself. The other sections load a component and name
 * its settings separately. Where a section depends on the way the app runs, on accounts or on
 * releases, its listed condition decides.
 */
import { hasReleases } from '@/app/updates/check';
import type { Section } from '../section';
import { notifications } from './notifications';

/** Sections about the app as a whole and its data. */
export const app: readonly Section[] = [
  {
    id: 'serverConnection',
    title: 'settings.server.section',
    icon: 'cloud_sync',
    group: 'settings_main.group_app',
    words: 'settings_search.server_connection',
    listed: ({ way }) => way !== 'web',
    // The import starts when load is called, so listing and searching the sections doesn't need
    // the component's code.
    load: () => import('../connection/ConnectionSection.svelte'),
    names: ['native_setup.server_url'],
  },
  {
    id: 'notifications',
    title: 'settings.notifications.section',
    icon: 'notifications',
    group: 'settings_main.group_app',
    words: 'settings_search.notifications',
    groups: notifications,
  },
  {
    id: 'backup',
    title: 'settings.backup.section',
    icon: 'backup',
    group: 'settings_main.group_app',
    words: 'settings_search.backup',
    load: () => import('../backup/BackupSection.svelte'),
    names: ['settings_backup.danger.clear_data', 'settings_backup.danger.clear_settings'],
  },
  {
    id: 'importExport',
    title: 'settings.importExport.section',
    icon: 'import_export',
    group: 'settings_main.group_app',
    words: 'settings_search.import_export',
    // The search can't look into the component, so a setting that is added there needs its key in
    // names, too. These names are compared only if no section has a matching search word.
    load: () => import('../import-export/ImportExportSection.svelte'),
    names: [
      'settings_import_export.actions.bulk_import',
      'settings_import_export.actions.import_json',
      'settings_import_export.actions.export_json',
      'settings_import_export.actions.export_diary_csv',
      'settings_import_export.actions.export_full_nutrition_csv',
      'settings_import_export.actions.export_activity_csv',
    ],
  },
  {
    id: 'sharing',
    title: 'settings.sharing.section',
    icon: 'group',
    group: 'settings_main.group_app',
    words: 'settings_search.sharing',
    // The role isn't asked, so people who aren't administrators get this section, too. On a phone
    // alone it stays hidden even if hasAccounts is true.
    listed: ({ way, hasAccounts }) => hasAccounts && way !== 'phone alone',
    load: () => import('../sharing/SharingSection.svelte'),
    names: [
      'settings_integrations.enable_sharing',
      'settings_sharing.auto_share',
      'settings_integrations.bulk_share',
    ],
  },
  {
    id: 'updates',
    title: 'settings.updates.section',
    icon: 'system_update',
    group: 'settings_main.group_app',
    words: 'settings_search.updates',
    listed: hasReleases,
    // The condition hasReleases is passed without being called, so its answer isn't fixed when
    // this module loads.
    load: () => import('../updates/UpdatesSection.svelte'),
    names: ['updates.channel.label', 'updates.auto_check', 'updates.interval.label'],
  },
  {
    id: 'helpImprove',
    title: 'settings.diagnostics.section',
    icon: 'troubleshoot',
    group: 'settings_main.group_app',
    words: 'settings_search.help_improve',
    load: () => import('../help/DiagnosticsSection.svelte'),
    names: [
      'settings_diagnostics.diag_mode',
      'settings_diagnostics.view_logs',
      'settings_diagnostics.calibration_export',
    ],
  },
];
