/**
 * The module `chartkit` on the app's global object `QZ`: the indicators and drawing tools of price charts. They are
 * implemented in `kit/`, `indicators/` and `drawings/`.
 */
import { hexA } from '../foundation/pictures/colors';
import { QZ } from '../foundation/qz';
import { selectOnFocus } from '../foundation/ui/select-on-focus';
import type { Sheet } from '../foundation/ui/sheets/sheets';
import { drawingClipboard } from './drawings/gestures/keyboard-shortcuts';
import type { LevelAlertOptions, DrawingToolbarOptions } from './drawings/drawing-layer';
import { chartkitDrawingMembers } from './drawings/chartkit-members';
import { STUDIES } from './indicators/catalogue';
import { frameStart } from './indicators/frame-cache';
import { studyFormulas } from './indicators/maths/formulas';
import { studyPalette } from './indicators/study-palette';
import { refreshStudies } from './indicators/refresh-studies';
import { studiesSheet } from './indicators/sheets/study-catalogue-sheet';
import { studySettingsSheet } from './indicators/sheets/study-settings-sheet';
import { resetStudyPalette, setStudyParams, studyKind, studyName, studyParams } from './indicators/study-params';
import {
  GATES,
  hiddenStudies,
  setStudies,
  studies,
  studyAllowed,
  studyFavorites,
  studyFits,
  studyGate,
  toggleStudyFavorite,
} from './indicators/enabled-studies';
import { active, onKey, setActive, bindChartKeyboardShortcuts } from './kit/active-kit';
import { attach, type StudyAndDrawingPlugin } from './kit/study-and-drawing-kit';
import { hideStudy, removeStudy } from './kit/study-buttons';
import { flag, setFlag } from './model/chart-settings';
import { compact, roundPrice } from './model/short-numbers';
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
  attach,
  active,
  setActive,
  onKey,
  toolbar,
  frameStart,
  flag,
  setFlag,
  ...chartkitDrawingMembers,
  levelAlertSheet,
  get clipboard() {
    return drawingClipboard.drawing;
  },
  STUDIES,
  GATES,
  studies,
  setStudies,
  hiddenStudies,
  hideStudy,
  removeStudy,
  refreshStudies,
  studyFavorites,
  toggleStudyFavorite,
  studyGate,
  studyAllowed,
  studyFits,
  studyParams,
  setStudyParams,
  studyPalette,
  resetStudyPalette,
  studyName,
  studyKind,
  studiesSheet,
  studySettingsSheet,
  ...studyFormulas,
  compact,
  roundPrice,
  hexA,
  selectOnFocus,
};
QZ.chartkit = chartkit;

if (typeof document !== 'undefined') bindChartKeyboardShortcuts();
