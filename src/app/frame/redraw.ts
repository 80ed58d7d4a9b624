/** Redraws the frame and the page in it, at the same scroll position. */
import { redrawPage, go } from '../pages/navigation';
import { state } from '../state';
import { renderShell } from './shell';

export function redrawApp(): void {
  redrawPage(renderShell);
  if (state.view === null) go('overview', { noHash: true });
}
