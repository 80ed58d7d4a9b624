/** The frame and the page in it, drawn anew at the same place. */
import { drawAgain, go } from '../pages/go';
import { state } from '../state';
import { renderShell } from './shell';

export function redrawAll(): void {
  drawAgain(renderShell);
  if (state.view === null) go('overview', { noHash: true });
}
