/** The frame and the page in it, drawn anew at the same place. */
import { go } from './go';
import { renderShell } from './shell';
import { state } from './state';

export function redrawAll(): void {
  renderShell();
  go(state.view ?? 'overview', { noHash: true });
}
