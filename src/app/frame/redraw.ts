/** Redraws the header, the navigation and the page, and keeps the scroll position. */
import { redrawPage, goToPage } from '../pages/navigation';
import { state } from '../state';
import { renderShell } from './shell';

export function redrawApp(): void {
  redrawPage(renderShell);
  if (state.view === null) goToPage('overview', { noHash: true });
}
