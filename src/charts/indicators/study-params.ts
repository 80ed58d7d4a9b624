/** The parameters of indicators. Where a stored value is missing or invalid, the default is used. */
import { saveDiaryLater } from '../../app/save';
import { isRecord } from '../../foundation/type-guards';
import { ensureNestedSettings, readNestedSettings, type SettingsRecord } from '../model/chart-settings';
import { getParameterRules, findStudyDefinition, type StudyKind } from './catalogue';
import { clearPaintFrameCache, cachePerFrame } from './frame-cache';
import { type StudyPalette, STUDY_COLORS, convertToHexColor, getStudyPalette } from './study-palette';
import {
  DEFAULT_LINE_WIDTH,
  findParametersInWrongOrder,
  type ParamValues,
  parseStudyParameter,
  LINE_WIDTH_RULE,
} from './parameter-rules';

/**
 * The parameters of an indicator, with its colours and line width. The type lists the parameters of all indicators, but
 * an indicator has only those in its `defaults`.
 */
export type StudyParams = Readonly<ParamValues & StudyPalette & { width: number }>;

export function getStoredStudyParams(id: string): Readonly<SettingsRecord> {
  return readNestedSettings(id, readNestedSettings('chartStudyParams'));
}

function readParams(id: string): SettingsRecord {
  const entry = findStudyDefinition(id);
  if (!entry) return {};
  const stored = getStoredStudyParams(id);
  const params: SettingsRecord = {
    ...getStudyPalette(id),
    width: parseStudyParameter(LINE_WIDTH_RULE, stored['width']) ?? DEFAULT_LINE_WIDTH,
  };
  for (const [key, rule] of getParameterRules(entry))
    params[key] = parseStudyParameter(rule, stored[key]) ?? entry.defaults[key];
  for (const key of findParametersInWrongOrder(params)) params[key] = entry.defaults[key];
  return params;
}

/** Returns the current parameters of an indicator; for an unknown one, an empty object. */
export function getStudyParams(id: string): StudyParams {
  return cachePerFrame(`params ${id}`, () => readParams(id) as unknown as StudyParams);
}

const SAVE_DELAY_MS = 600;
let saveTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Replaces the stored parameters of an indicator. With `shouldSaveLater` the diary is saved only after the last of
 * several quick changes.
 */
export function replaceStoredStudyParams(
  id: string,
  newParams: Readonly<SettingsRecord>,
  shouldSaveLater = false,
): void {
  const patches = ensureNestedSettings('chartStudyParams');
  if (Object.keys(newParams).length > 0) patches[id] = newParams;
  else delete patches[id];
  clearPaintFrameCache();
  clearTimeout(saveTimer);
  if (shouldSaveLater) saveTimer = setTimeout(saveDiaryLater, SAVE_DELAY_MS);
  else saveDiaryLater();
}

/**
 * Changes some parameters of an indicator. An empty change resets all of them, and a colour of null resets that colour
 * to the theme's.
 */
export function setStudyParams(id: string, change: unknown, shouldSaveLater = false): void {
  const entry = findStudyDefinition(id);
  if (!entry || !isRecord(change)) return;
  const stored = Object.keys(change).length > 0 ? getStoredStudyParams(id) : {};
  const requested = { ...stored, ...change };
  const patch: SettingsRecord = {};
  for (const [key, rule] of [...getParameterRules(entry), ['width', LINE_WIDTH_RULE] as const]) {
    const value = parseStudyParameter(rule, requested[key]);
    if (rule.kind === 'number') patch[key] = value;
    else {
      const chosen = value ?? parseStudyParameter(rule, stored[key]);
      if (key !== 'width' && chosen !== entry.defaults[key]) patch[key] = chosen;
    }
  }
  for (const role of STUDY_COLORS) patch[role] = convertToHexColor(requested[role]);
  for (const key of Object.keys(patch)) if (patch[key] == null) delete patch[key];
  for (const key of findParametersInWrongOrder({ ...entry.defaults, ...patch })) delete patch[key];
  replaceStoredStudyParams(id, patch, shouldSaveLater);
}

/** Resets all colours of an indicator to those of the theme. */
export function resetStudyPalette(id: string): void {
  setStudyParams(id, Object.fromEntries(STUDY_COLORS.map((role) => [role, null])));
}

/** Returns how an indicator is drawn. The volume is "under" the candles unless the user has moved it to a pane. */
export function getStudyKind(id: string): StudyKind | 'under' | undefined {
  return id === 'volume' && getStudyParams(id).overlay ? 'under' : findStudyDefinition(id)?.kind;
}

/** Returns the number of candles after which all lines of an indicator have values. */
export function getWarmUpCandleCount(id: string): number {
  const { period = 0, slow = 0, signal = 0, smooth = 0, ma, maPeriod = 0 } = getStudyParams(id);
  return Math.max(period, slow) + signal + smooth + (ma ? maPeriod : 0);
}

/** Returns an indicator's name with its current parameters, such as "RSI 14". */
export function getStudyName(id: string): string {
  const entry = findStudyDefinition(id);
  if (!entry) return '';
  const { period, fast, slow, signal, mult, smooth, ma, maType, maPeriod } = getStudyParams(id);
  const getAverageSuffix = (over: number): string => (ma ? ` · ${maType.toUpperCase()} ${over}` : '');
  switch (id) {
    case 'macd':
      return `MACD ${fast}, ${slow}, ${signal}`;
    case 'bb':
      return `Bollinger ${period}, ${mult}`;
    case 'stoch':
      return `Stochastic ${period}, ${smooth}`;
    case 'volume':
      return `Volume${getAverageSuffix(period)}`;
    case 'rsi':
      return `RSI ${period}${getAverageSuffix(maPeriod)}`;
    default:
      return entry.family ? `${entry.family} ${period}` : entry.name;
  }
}
