import {
  renderChoiceChips,
  toggleSwitch,
  renderLanguageGrid,
  renderLanguageButton,
  renderDropdownButton,
  renderSegmentedControl,
  renderToggleSwitch,
} from './ui/choices';
import { showMessageDialog, askToConfirm, askText } from './ui/sheets/dialogs';
import { $, $$, createElementFromMarkup, hasFinePointer, vibrate, setHtml, setText } from './ui/elements';
import { fitText, fitMarkedTexts, fitTexts } from './ui/fit-text';
import { closePopover, unregisterPopover, closeOtherPopover, registerPopover } from './ui/menus/popover';
import {
  getAllowedFrameRate,
  recordFrameCost,
  getFrameCost,
  isWindowHidden,
  slowThemesDuringNavigation,
  isScrolling,
  setIsWindowHidden,
} from './ui/motion/frames';
import { hasNoGraphicsCard } from './ui/motion/gpu';
import { openLanguageMenu } from './ui/menus/language-menu';
import { setLoadingOverlay } from './ui/loading-overlay';
import { openDropdownMenu } from './ui/menus/menus';
import { QZ } from './qz';
import { reconcileHtml } from './ui/reconcile-html';
import { installAmbiguousNumberHints } from './ui/number-field-hints';
import { slowAnimationsWhileScrolling } from './ui/motion/scroll-marks';
import { installCustomSelects } from './ui/menus/custom-selects';
import { installDoubleClickGuard } from './ui/double-click-guard';
import { makeDraggable } from './ui/sheets/drag';
import { findPrimaryButton, installSheetShortcuts } from './ui/sheets/keys';
import { closeTopSheet, isSheetPausingThemes, isSheetOpen } from './ui/sheets/stack';
import { openSheet } from './ui/sheets/sheets';
import { shimmerPlaceholders } from './ui/motion/shimmer';
import { addSparklineTooltip, hideSparklineTooltip } from './ui/tips/sparkline-tooltips';
import { closeTimePicker, openTimePicker, installTimePicker } from './ui/menus/time-picker';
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
  el: createElementFromMarkup,
  html: setHtml,
  /**
   * Updates the markup of an element. Unchanged elements inside aren't replaced, so they keep the focus and the hover
   * state.
   */
  renew: reconcileHtml,
  text: setText,
  haptic: vibrate,
  /** Whether the device's main pointer is precise, as a mouse is and a finger isn't. */
  finePointer: hasFinePointer,
  sheet: openSheet,
  sheetOpen: isSheetOpen,
  /** Whether an open sheet dims the page. */
  sheetDims: isSheetPausingThemes,
  closeTopSheet,
  /** Returns the button that Enter clicks in a sheet; null if there is none. */
  primaryOf: findPrimaryButton,
  draggable: makeDraggable,
  toast,
  confirm: askToConfirm,
  alert: showMessageDialog,
  prompt: askText,
  loading: setLoadingOverlay,
  /**
   * Must be called before a popover opens. Closes the popover that is open. Returns false if that popover belongs to
   * the same button: the click was then only meant to close it.
   */
  popGate: closeOtherPopover,
  /** Registers a popover that has opened, so that it is closed when another one opens. */
  popSet: registerPopover,
  /** Must be called when a popover has closed, so that it no longer counts as open. */
  popDone: unregisterPopover,
  closePop: closePopover,
  menu: openDropdownMenu,
  langMenu: openLanguageMenu,
  timePop: openTimePicker,
  closeTimePop: closeTimePicker,
  /** Renders a segmented control. */
  seg: renderSegmentedControl,
  chips: renderChoiceChips,
  toggle: renderToggleSwitch,
  flip: toggleSwitch,
  /** Renders the button of a drop-down list. */
  pick: renderDropdownButton,
  langPick: renderLanguageButton,
  langGrid: renderLanguageGrid,
  /** Reduces the font size of a text that is too wide for its element, down to a minimum size. */
  fit: fitText,
  fitList: fitTexts,
  fitAll: fitMarkedTexts,
  /** Makes a sparkline show the day and value of the point that is nearest to the mouse. */
  sparkTip: addSparklineTooltip,
  sparkTipHide: hideSparklineTooltip,
  /** Returns how many frames per second an animated theme may draw now; 0 means none. */
  animGate: getAllowedFrameRate,
  /** Records how long an animated theme took to draw a frame. */
  frameCost: recordFrameCost,
  frameCostOf: getFrameCost,
  lowGpu: hasNoGraphicsCard,
  /**
   * Must be called before a page is drawn, also when the same page is drawn again. Slows animated themes down for a
   * moment, so that the page appears sooner.
   */
  navigated: slowThemesDuringNavigation,
  scrolling: isScrolling,
  /** Animates the placeholders of content that is still loading, for a few seconds. */
  skLive: shimmerPlaceholders,
  /** Whether the app's window or browser tab is hidden. */
  hiddenWin: isWindowHidden,
  setHiddenWin: setIsWindowHidden,
};

QZ.ui = ui;

if (typeof document !== 'undefined') {
  document.documentElement.classList.toggle('low-gpu', hasNoGraphicsCard);
  shimmerPlaceholders(9000);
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
