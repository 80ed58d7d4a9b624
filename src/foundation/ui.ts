import { chips, flip, langGrid, langPick, pick, seg, toggle } from './choices';
import { alert, confirm, prompt } from './dialogs';
import { $, $$, el, finePointer, haptic, html, text } from './elements';
import { fit, fitAll, fitList } from './fitting';
import { closePop, popDone, popGate, popSet } from './floating';
import { animGate, frameCost, frameCostOf, hiddenWin, navigated, scrolling, setHiddenWin } from './frames';
import { lowGpu } from './gpu';
import { langMenu } from './language-menu';
import { loading } from './loading';
import { menu } from './menus';
import { QZ } from './qz';
import { renew } from './renew';
import { watchScroll } from './scroll-marks';
import { watchSelects } from './selects';
import { draggable } from './sheet-drag';
import { primaryOf, watchSheetKeys } from './sheet-keys';
import { closeTopSheet, sheetDims, sheetOpen } from './sheet-stack';
import { sheet } from './sheets';
import { skLive } from './shimmer';
import { sparkTip, sparkTipHide } from './spark-tips';
import { closeTimePop, timePop, watchTimeFields } from './time-picker';
import { watchBars } from './tips';
import { toast } from './toasts';

/** The UI kit. Its page-wide handlers are installed once, when it loads. */
export const ui = {
  $, $$, el, html, renew, text, haptic, finePointer,
  sheet, sheetOpen, sheetDims, closeTopSheet, primaryOf, draggable,
  toast, confirm, alert, prompt, loading,
  popGate, popSet, popDone, closePop,
  menu, langMenu, timePop, closeTimePop,
  seg, chips, toggle, flip, pick, langPick, langGrid,
  fit, fitList, fitAll,
  sparkTip, sparkTipHide,
  animGate, frameCost, frameCostOf, lowGpu, navigated, scrolling, skLive, hiddenWin, setHiddenWin,
};

QZ.ui = ui;

if (typeof document !== 'undefined') {
  document.documentElement.classList.toggle('low-gpu', lowGpu);
  skLive(9000);
  for (const watch of [watchSheetKeys, watchScroll, watchSelects, watchTimeFields, watchBars]) watch();
}
