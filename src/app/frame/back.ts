/** Handles one step back: the topmost layer closes first, then the page goes back to its parent. */
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { go } from '../pages/navigation';
import { ENVS, parentView, PLACES } from '../pages/pages';
import { state } from '../state';
import { drawer } from './side-menu';
import { closePop, isPopoverOpen } from '../../foundation/ui/menus/popover';
import { closeTimePop, isTimePickerOpen } from '../../foundation/ui/menus/time-picker';
import { closeTopSheet, getOpenSheets } from '../../foundation/ui/sheets/stack';
import { $ } from '../../foundation/ui/elements';

/** Lists and pickers lie above everything else. */
function listOpen(): boolean {
  return isPopoverOpen() || isTimePickerOpen();
}

/** Whether an open sheet lies above that layer. */
function sheetOver(layer: 'chart' | 'drawer' | 'lock'): boolean {
  return $(`.sheet.over-${layer}:not([inert])`) !== null;
}

function pageBefore(view: string | null): string | null {
  if (view === null || view === 'overview') return null;
  return parentView(view) ?? (PLACES.includes(view) || ENVS.includes(view) ? state.lastMain : 'overview');
}

function pageBack(): boolean {
  const before = pageBefore(state.view);
  if (before !== null) go(before, { dir: -1 });
  return before !== null;
}

/**
 * Handles Back while a chart tab covers the diary. In a browser it shows the diary again, because users expect Back to
 * lead to the previous page. On a native host it does nothing.
 */
function chartsBack(): boolean {
  if (!QZ.term?.back()) return false;
  if (!native.available) QZ.term.home();
  return true;
}

/** How many steps back are possible before the app is left. */
export function countBackSteps(): number {
  const layers = [listOpen(), QZ.tour?.isOpen(), drawer.isOpen(), state.overlay, QZ.term?.back()];
  let steps = layers.filter(Boolean).length + getOpenSheets().length + (QZ.setup?.stepsBack() ?? 0);
  for (let view = pageBefore(state.view); view !== null; view = pageBefore(view)) steps++;
  return steps;
}

/** Goes one step back. Returns false when there is nothing to go back from, so the host may close the app. */
export function onBack(): boolean {
  if (QZ.lock?.isLocked()) return sheetOver('lock') && closeTopSheet();
  if (listOpen()) {
    closeTimePop();
    closePop();
    return true;
  }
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
  return chartsBack() || pageBack();
}
