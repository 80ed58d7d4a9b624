import { chips, flip, langGrid, langPick, pick, seg, toggle } from './ui/choices';
import { showAlert, askToConfirm, askText } from './ui/sheets/dialogs';
import { $, $$, el, finePointer, haptic, setHtml, setText } from './ui/elements';
import { fit, fitAll, fitList } from './ui/fitting';
import { closePop, popDone, popGate, popSet } from './ui/menus/floating';
import { animGate, frameCost, frameCostOf, hiddenWin, navigated, scrolling, setHiddenWin } from './ui/motion/frames';
import { lowGpu } from './ui/motion/gpu';
import { langMenu } from './ui/menus/language-menu';
import { loading } from './ui/loading';
import { menu } from './ui/menus/menus';
import { QZ } from './qz';
import { renew } from './ui/reconcile-html';
import { watchNumberFields } from './ui/number-readings';
import { watchScroll } from './ui/motion/scroll-marks';
import { watchSelects } from './ui/menus/selects';
import { guardDoubleClicks } from './ui/double-click-guard';
import { draggable } from './ui/sheets/drag';
import { primaryOf, watchSheetKeys } from './ui/sheets/keys';
import { closeTopSheet, sheetDims, sheetOpen } from './ui/sheets/stack';
import { openSheet } from './ui/sheets/sheets';
import { skLive } from './ui/motion/shimmer';
import { sparkTip, sparkTipHide } from './ui/tips/spark-tips';
import { closeTimePop, timePop, watchTimeFields } from './ui/menus/time-picker';
import { watchBars } from './ui/tips/tips';
import { toast } from './ui/toasts';
import './ui/pieces/pieces';

/** The UI kit. Its page-wide handlers are installed once, when it loads. */
export const ui = {
  $,
  $$,
  el,
  html: setHtml,
  renew,
  text: setText,
  haptic,
  finePointer,
  sheet: openSheet,
  sheetOpen,
  sheetDims,
  closeTopSheet,
  primaryOf,
  draggable,
  toast,
  confirm: askToConfirm,
  alert: showAlert,
  prompt: askText,
  loading,
  popGate,
  popSet,
  popDone,
  closePop,
  menu,
  langMenu,
  timePop,
  closeTimePop,
  seg,
  chips,
  toggle,
  flip,
  pick,
  langPick,
  langGrid,
  fit,
  fitList,
  fitAll,
  sparkTip,
  sparkTipHide,
  animGate,
  frameCost,
  frameCostOf,
  lowGpu,
  navigated,
  scrolling,
  skLive,
  hiddenWin,
  setHiddenWin,
};

QZ.ui = ui;

if (typeof document !== 'undefined') {
  document.documentElement.classList.toggle('low-gpu', lowGpu);
  skLive(9000);
  for (const watch of [
    guardDoubleClicks,
    watchSheetKeys,
    watchScroll,
    watchSelects,
    watchTimeFields,
    watchNumberFields,
    watchBars,
  ])
    watch();
}
