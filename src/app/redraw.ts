/** The frame and the page in it, drawn anew at the same place. */
import { drawAgain, go } from './go';
import { renderShell } from './shell';
import { state } from './state';

export function redrawAll(): void {
  drawAgain(renderShell);
  if (state.view === null) go('overview', { noHash: true });
}
