/*
 * Imports past days in two requests: one for a preview of the chosen file, and one that commits
 * it. Both send the file, its source and the person's habits, which are collected anew each time.
 * Choosing another file or source drops the preview, and without a preview nothing is committed.
 * After a commit the days on the device are brought up to date and the choice is emptied.
 */
import { get } from 'svelte/store';
import { tellNews } from '@/app/news';
import { showError, showSuccess } from '@/app/notices';
import { isNative } from '@/app/runtime';
import type { ServerError } from '@/app/server/request';
import { sameSession } from '@/app/session';
import { settings } from '@/app/settings';
import { Sending } from '@/components/ui/sending.svelte';
import {
  commitHistory,
  previewHistory,
  type NutritionImportPreview,
  type OnDuplicate,
} from '@/data/api/nutrition-import';
import { mealName } from '@/components/ui/meal-name';
import { syncNow } from '@/data/sync';
import { currentDate, loadEntry } from '@/day';
import { isHistorySource, type HistorySourceId } from '@/domain/nutrition-history';
import { translate } from '@/i18n';
import { spokenLanguages } from './languages';

const VERBS = {
  skip: 'settings_nutrition_import.verb_imported',
  merge: 'settings_nutrition_import.verb_merged',
  replace: 'settings_nutrition_import.verb_replaced',
} as const;

/**
 * Imports past days from another tracker. The server reads the file, and the person sees a preview
 * first.
 */
export class HistoryImport extends Sending {
  source = $state<HistorySourceId>('spreadsheet');
  file = $state.raw<File | null>(null);
  preview = $state.raw<NutritionImportPreview | null>(null);
  onDuplicate = $state<OnDuplicate>('skip');

  clear(): void {
    this.file = null;
    this.preview = null;
  }
  from(source: string): void {
    this.clear();
    // An unknown source keeps the previous one, but the file and preview are already gone by then.
    if (isHistorySource(source)) this.source = source;
  }
  choose(file: File): void {
    this.file = file;
    this.preview = null;
  }

  /**
   * Callers have to check that there is a file first. The stored and the shown meal names are both
   * sent, in the same order of slots.
   */
  get #asked() {
    const { mealNames, timezone, dateFormat } = settings;
    const deviceZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
    const habits = {
      mealNames: mealNames.get(),
      shownNames: mealNames.get().map((_, slot) => get(mealName)(slot)),
      timezone: timezone.get() || deviceZone,
      dateFormat: dateFormat.get(),
      languages: spokenLanguages(),
    };
    return [this.file!, this.source, habits] as const;
  }

  #work(
    failed: 'settings_nutrition_import.preview_failed' | 'settings_nutrition_import.import_failed',
    ask: () => Promise<void>,
  ): Promise<void> {
    return this.run(ask, (error) => {
      const { reason, status } = error as ServerError;
      // Without a status the server gave no answer, so the text says that it can't be reached.
      showError(reason ?? translate(status ? failed : 'common.errors.cant_reach_server'));
    });
  }

  async previewNutritionImport(): Promise<void> {
    if (!this.file) return;
    // Emptied first, so that a failed request doesn't leave an old preview that could be
    // committed.
    this.preview = null;
    await this.#work('settings_nutrition_import.preview_failed', async () => {
      this.preview = await previewHistory(...this.#asked);
    });
  }

  async commitNutritionImport(): Promise<void> {
    if (!this.file || !this.preview) return;
    // Remembers the session before the request, because the person may sign out or switch accounts
    // during it.
    const isSameSession = sameSession();
    // Read once, so that the summary names the mode that was sent even if the choice changes
    // meanwhile.
    const { onDuplicate } = this;
    await this.#work('settings_nutrition_import.import_failed', async () => {
      const done = await commitHistory(onDuplicate, ...this.#asked);
      if (!isSameSession()) return;
      // Skipped days don't count: 3 imported, 2 merged and 0 replaced give 5.
      const days = done.imported + done.merged + done.replaced;
      const verb = translate(VERBS[onDuplicate]);
      const values = { days, items: done.totalItems, verb };
      showSuccess(translate('settings_nutrition_import.imported_summary', values));
      // A phone has its own copy of the days, which the sync updates.
      if (isNative) await syncNow();
      else tellNews('zv:offline-synced');
      // Asked again, because the session may also have changed during the sync. The loading isn't
      // waited for.
      if (isSameSession()) void loadEntry(get(currentDate));
      this.clear();
    });
  }
}
