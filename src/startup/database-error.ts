import './database-error.css';

/** Stands on its own: whatever else the page needs may be what failed. */
export function showDatabaseError(place: HTMLElement): void {
  place.innerHTML = `
    <main class="database-error" role="alert">
      <span aria-hidden="true">⚠</span>
      <h1>Database Error</h1>
      <p>Could not open the local database. Try closing other tabs or clearing site data.</p>
      <button type="button" class="btn-primary">Retry</button>
    </main>`;
  place.querySelector('button')!.onclick = () => location.reload();
}
