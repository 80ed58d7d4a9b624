/** Handles one step back: closes the topmost layer or, if none is open, goes to the page's parent. */
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { goToPage } from '../pages/navigation';
import { PAGES_WITHOUT_TAB_BAR, getParentPageId, PAGES_OUTSIDE_TABS } from '../pages/pages';
import { state } from '../state';
import { drawer } from './side-menu';
import { closePopover, isPopoverOpen } from '../../foundation/ui/menus/popover';
import { closeTimePicker, isTimePickerOpen } from '../../foundation/ui/menus/time-picker';
import { closeTopSheet, getOpenSheets } from '../../foundation/ui/sheets/stack';
import { $ } from '../../foundation/ui/elements';

/** Whether a list or a time picker is open. Back closes it before sheets and pages, because it lies above them. */
function isListOpen(): boolean {
  return isPopoverOpen() || isTimePickerOpen();
}

/** Whether a sheet lies above the given layer. Sheets that were opened before the layer lie below it. */
function hasSheetAbove(layer: 'chart' | 'drawer' | 'lock'): boolean {
  return $(`.sheet.over-${layer}:not([inert])`) !== null;
}

function getParentPage(view: string | null): string | null {
  if (view === null || view === 'overview') return null;
  return (
    getParentPageId(view) ??
    (PAGES_OUTSIDE_TABS.includes(view) || PAGES_WITHOUT_TAB_BAR.includes(view) ? state.lastMain : 'overview')
  );
}

function goToParentPage(): boolean {
  const before = getParentPage(state.view);
  if (before !== null) goToPage(before, { dir: -1 });
  return before !== null;
}

/**
 * Handles Back while a chart tab covers the diary. In a browser it shows the diary again, because users expect Back to
 * lead to the previous page. On a native host it does nothing.
 */
function leaveChartTab(): boolean {
  if (!QZ.term?.back()) return false;
  if (!native.available) QZ.term.home();
  return true;
}

/** How many steps back are possible before the app is left. */
export function countRemainingBackSteps(): number {
  const layers = [isListOpen(), QZ.tour?.isOpen(), drawer.isOpen(), state.overlay, QZ.term?.back()];
  let steps = layers.filter(Boolean).length + getOpenSheets().length + (QZ.setup?.stepsBack() ?? 0);
  for (let view = getParentPage(state.view); view !== null; view = getParentPage(view)) steps++;
  return steps;
}

/** Goes one step back. Returns false when there is nothing to go back from, so the host may close the app. */
export function goBack(): boolean {
  if (QZ.lock?.isLocked()) return hasSheetAbove('lock') && closeTopSheet();
  if (isListOpen()) {
    closeTimePicker();
    closePopover();
    return true;
  }
  if (QZ.tour?.isOpen()) {
    QZ.tour.close();
    return true;
  }
  if (drawer.isOpen()) {
    if (!hasSheetAbove('drawer') || !closeTopSheet()) drawer.close();
    return true;
  }
  if (state.overlay) {
    if (state.overlay.viewer || !hasSheetAbove('chart') || !closeTopSheet()) state.overlay.close();
    return true;
  }
  if (closeTopSheet()) return true;
  if (QZ.setup?.isOpen()) return QZ.setup.back();
  return leaveChartTab() || goToParentPage();
}
