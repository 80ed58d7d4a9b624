/** One step back: what lies on top closes first, then the page steps back. */
import { QZ } from '../../foundation/qz';
import { go } from '../pages/go';
import { ENVS, parentView, PLACES } from '../pages/pages';
import { state } from '../state';
import { drawer } from './side-menu';
import { closeTopSheet } from '../../foundation/ui/sheets/stack';
import { $ } from '../../foundation/ui/elements';

/** A sheet that was opened over that layer and still stands there. */
function sheetOver(layer: 'chart' | 'drawer' | 'lock'): boolean {
  return $(`.sheet.over-${layer}:not([inert])`) !== null;
}

function pageBack(): boolean {
  const { view } = state;
  if (view === null || view === 'overview') return false;
  const back = PLACES.includes(view) || ENVS.includes(view) ? state.lastMain : 'overview';
  go(parentView(view) ?? back, { dir: -1 });
  return true;
}

/** False when there was nothing to step back from: the host may leave the app. */
export function onBack(): boolean {
  if (QZ.lock?.isLocked()) return sheetOver('lock') && closeTopSheet();
  if (QZ.tour?.isOpen()) {
    QZ.tour.close();
    return true;
  }
  if (drawer.isOpen()) {
    if (!sheetOver('drawer') || !closeTopSheet()) drawer.close();
    return true;
  }
  if (state.overlay) {
    if (state.overlay.viewer || !sheetOver('chart') || !closeTopSheet()) state.overlay.close();
    return true;
  }
  if (closeTopSheet()) return true;
  if (QZ.setup?.isOpen()) return QZ.setup.back();
  return QZ.term?.back() || pageBack();
}
