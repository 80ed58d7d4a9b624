import { chips, toggleSwitch, langGrid, langPick, pick, seg, toggle } from './ui/choices';
import { showAlert, askToConfirm, askText } from './ui/sheets/dialogs';
import { $, $$, el, hasFinePointer, haptic, setHtml, setText } from './ui/elements';
import { fit, fitAll, fitList } from './ui/fit-text';
import { closePop, popDone, popGate, popSet } from './ui/menus/popover';
import { animGate, frameCost, frameCostOf, hiddenWin, navigated, scrolling, setHiddenWin } from './ui/motion/frames';
import { lowGpu } from './ui/motion/gpu';
import { langMenu } from './ui/menus/language-menu';
import { loading } from './ui/loading-overlay';
import { menu } from './ui/menus/menus';
import { QZ } from './qz';
import { renew } from './ui/reconcile-html';
import { installNumberFieldHints } from './ui/number-field-hints';
import { trackScrolling } from './ui/motion/scroll-marks';
import { installCustomSelects } from './ui/menus/custom-selects';
import { guardDoubleClicks } from './ui/double-click-guard';
import { draggable } from './ui/sheets/drag';
import { primaryOf, installSheetShortcuts } from './ui/sheets/keys';
import { closeTopSheet, sheetDims, sheetOpen } from './ui/sheets/stack';
import { openSheet } from './ui/sheets/sheets';
import { skLive } from './ui/motion/shimmer';
import { sparkTip, sparkTipHide } from './ui/tips/sparkline-tooltips';
import { closeTimePop, timePop, installTimePicker } from './ui/menus/time-picker';
import { installBarTooltips } from './ui/tips/tooltips';
import { toast } from './ui/toasts';
import './ui/pieces/shared-styles';

/** The UI kit. Its page-wide handlers are installed once, when it loads. */
export const ui = {
  $,
  $$,
  el,
  html: setHtml,
  renew,
  text: setText,
  haptic,
  finePointer: hasFinePointer,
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
  flip: toggleSwitch,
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
    installSheetShortcuts,
    trackScrolling,
    installCustomSelects,
    installTimePicker,
    installNumberFieldHints,
    installBarTooltips,
  ])
    watch();
}
