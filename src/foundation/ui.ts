import { chips, toggleSwitch, langGrid, langPick, pick, seg, toggle } from './ui/choices';
import { showMessageDialog, askToConfirm, askText } from './ui/sheets/dialogs';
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
import { installAmbiguousNumberHints } from './ui/number-field-hints';
import { slowAnimationsWhileScrolling } from './ui/motion/scroll-marks';
import { installCustomSelects } from './ui/menus/custom-selects';
import { installDoubleClickGuard } from './ui/double-click-guard';
import { draggable } from './ui/sheets/drag';
import { primaryOf, installSheetShortcuts } from './ui/sheets/keys';
import { closeTopSheet, sheetDims, sheetOpen } from './ui/sheets/stack';
import { openSheet } from './ui/sheets/sheets';
import { skLive } from './ui/motion/shimmer';
import { sparkTip, sparkTipHide } from './ui/tips/sparkline-tooltips';
import { closeTimePop, timePop, installTimePicker } from './ui/menus/time-picker';
import { installBarChartTooltips } from './ui/tips/tooltips';
import { toast } from './ui/toasts';
import './ui/pieces/shared-styles';

/**
 * The module `ui`: dialogs, menus, toasts and other controls. Its event handlers for the whole page are installed when
 * this file loads.
 */
export const ui = {
  $,
  $$,
  el,
  html: setHtml,
  /**
   * Updates the markup of an element. Unchanged elements inside aren't replaced, so they keep the focus and the hover
   * state.
   */
  renew,
  text: setText,
  haptic,
  /** Whether the device's main pointer is precise, as a mouse is and a finger isn't. */
  finePointer: hasFinePointer,
  sheet: openSheet,
  sheetOpen,
  /** Whether an open sheet dims the page. */
  sheetDims,
  closeTopSheet,
  /** Returns the button that Enter clicks in a sheet; null if there is none. */
  primaryOf,
  draggable,
  toast,
  confirm: askToConfirm,
  alert: showMessageDialog,
  prompt: askText,
  loading,
  /**
   * Must be called before a popover opens. Closes the popover that is open. Returns false if that popover belongs to
   * the same button: the click was then only meant to close it.
   */
  popGate,
  /** Registers a popover that has opened, so that it is closed when another one opens. */
  popSet,
  /** Must be called when a popover has closed, so that it no longer counts as open. */
  popDone,
  closePop,
  menu,
  langMenu,
  timePop,
  closeTimePop,
  /** Renders a segmented control. */
  seg,
  chips,
  toggle,
  flip: toggleSwitch,
  /** Renders the button of a drop-down list. */
  pick,
  langPick,
  langGrid,
  /** Reduces the font size of a text that is too wide for its element, down to a minimum size. */
  fit,
  fitList,
  fitAll,
  /** Makes a sparkline show the day and value of the point that is nearest to the mouse. */
  sparkTip,
  sparkTipHide,
  /** Returns how many frames per second an animated theme may draw now; 0 means none. */
  animGate,
  /** Records how long an animated theme took to draw a frame. */
  frameCost,
  frameCostOf,
  lowGpu,
  /**
   * Must be called before a page is drawn, also when the same page is drawn again. Slows animated themes down for a
   * moment, so that the page appears sooner.
   */
  navigated,
  scrolling,
  /** Animates the placeholders of content that is still loading, for a few seconds. */
  skLive,
  /** Whether the app's window or browser tab is hidden. */
  hiddenWin,
  setHiddenWin,
};

QZ.ui = ui;

if (typeof document !== 'undefined') {
  document.documentElement.classList.toggle('low-gpu', lowGpu);
  skLive(9000);
  for (const watch of [
    installDoubleClickGuard,
    installSheetShortcuts,
    slowAnimationsWhileScrolling,
    installCustomSelects,
    installTimePicker,
    installAmbiguousNumberHints,
    installBarChartTooltips,
  ])
    watch();
}
