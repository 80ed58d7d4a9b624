/**
 * The module `chartkit` on the app's global object `QZ`: the indicators and drawing tools of price charts. They are
 * implemented in `kit/`, `indicators/` and `drawings/`.
 */
import { addAlpha } from '../foundation/pictures/colors';
import { QZ } from '../foundation/qz';
import { selectOnFocus } from '../foundation/ui/select-on-focus';
import type { Sheet } from '../foundation/ui/sheets/sheets';
import { drawingClipboard } from './drawings/gestures/keyboard-shortcuts';
import type { LevelAlertOptions, DrawingToolbarOptions } from './drawings/drawing-layer';
import { chartkitDrawingMembers } from './drawings/chartkit-members';
import { STUDIES } from './indicators/catalogue';
import { startPaintFrameCache } from './indicators/frame-cache';
import { studyFormulas } from './indicators/maths/formulas';
import { getStudyPalette } from './indicators/study-palette';
import { refreshStudies } from './indicators/refresh-studies';
import { openStudyCatalogue } from './indicators/sheets/study-catalogue-sheet';
import { openStudySettings } from './indicators/sheets/study-settings-sheet';
import {
  resetStudyPalette,
  setStudyParams,
  getStudyKind,
  getStudyName,
  getStudyParams,
} from './indicators/study-params';
import {
  BLOCKABLE_STUDIES,
  listHiddenStudies,
  storeEnabledStudies,
  listEnabledStudies,
  isStudyAllowed,
  listFavoriteStudies,
  isStudyAvailableFor,
  getStudyAccess,
  toggleStudyFavorite,
} from './indicators/enabled-studies';
import {
  getChartForKeyboardShortcuts,
  handleChartKey,
  setChartForKeyboardShortcuts,
  bindChartKeyboardShortcuts,
} from './kit/active-kit';
import { addStudiesAndDrawings, type StudyAndDrawingPlugin } from './kit/study-and-drawing-kit';
import { setStudyHiddenOnAllCharts, disableStudyOnAllCharts } from './kit/study-buttons';
import { isDrawingToolbarOptionOn, setDrawingToolbarOption } from './model/chart-settings';
import { formatCompactNumber, roundPrice } from './model/short-numbers';
import type { ValueFormatter } from './model/types';

function toolbar(kit: StudyAndDrawingPlugin, options?: DrawingToolbarOptions): HTMLElement {
  return kit.drawings.toolbar(options);
}

function levelAlertSheet(
  kit: StudyAndDrawingPlugin | null | undefined,
  fmt: ValueFormatter | null,
  options?: LevelAlertOptions,
): Sheet | null {
  return kit?.drawings.levelAlertSheet(fmt, options) ?? null;
}

export const chartkit = {
  attach: addStudiesAndDrawings,
  active: getChartForKeyboardShortcuts,
  setActive: setChartForKeyboardShortcuts,
  onKey: handleChartKey,
  toolbar,
  frameStart: startPaintFrameCache,
  flag: isDrawingToolbarOptionOn,
  setFlag: setDrawingToolbarOption,
  ...chartkitDrawingMembers,
  levelAlertSheet,
  get clipboard() {
    return drawingClipboard.drawing;
  },
  STUDIES,
  GATES: BLOCKABLE_STUDIES,
  studies: listEnabledStudies,
  setStudies: storeEnabledStudies,
  hiddenStudies: listHiddenStudies,
  hideStudy: setStudyHiddenOnAllCharts,
  removeStudy: disableStudyOnAllCharts,
  refreshStudies,
  studyFavorites: listFavoriteStudies,
  toggleStudyFavorite,
  studyGate: getStudyAccess,
  studyAllowed: isStudyAllowed,
  studyFits: isStudyAvailableFor,
  studyParams: getStudyParams,
  setStudyParams,
  studyPalette: getStudyPalette,
  resetStudyPalette,
  studyName: getStudyName,
  studyKind: getStudyKind,
  studiesSheet: openStudyCatalogue,
  studySettingsSheet: openStudySettings,
  ...studyFormulas,
  compact: formatCompactNumber,
  roundPrice,
  hexA: addAlpha,
  selectOnFocus,
};
QZ.chartkit = chartkit;

if (typeof document !== 'undefined') bindChartKeyboardShortcuts();
