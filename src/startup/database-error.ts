import { translate } from '@/i18n';

import './database-error.css';

/** Doesn't use components, because any other part of the page may be what has failed. */
export function showDatabaseError(place: HTMLElement): void {
  place.innerHTML = `
    <main class="database-error" role="alert">
      <span aria-hidden="true">⚠</span>
      <h1>${translate('errors.database_title')}</h1>
      <p>${translate('errors.database')}</p>
      <button type="button" class="btn-primary">${translate('sync.retry')}</button>
    </main>`;
  place.querySelector('button')!.onclick = () => location.reload();
}
