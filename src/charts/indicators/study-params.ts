/** How each indicator is set. Only what the person changed is stored: its patch. */
import { save } from '../../app/save';
import { isRecord } from '../../foundation/type-guards';
import { ensureSettingsRecord, readSettingsRecord, type SettingsRecord } from '../model/settings';
import { getParameterRules, study, type StudyKind } from './catalogue';
import { clearFrameCache, cachePerFrame } from './frame-cache';
import { type Palette, STUDY_COLORS, studyHex, studyPalette } from './palette';
import { DEFAULT_LINE_WIDTH, findDisorderedPair, type ParamValues, valid, LINE_WIDTH_RULE } from './parameters';

/** Of the parameters an indicator has only those of its defaults. */
export type StudyParams = Readonly<ParamValues & Palette & { width: number }>;

export function getStoredStudyPatch(id: string): Readonly<SettingsRecord> {
  return readSettingsRecord(id, readSettingsRecord('chartStudyParams'));
}

function readParams(id: string): SettingsRecord {
  const entry = study(id);
  if (!entry) return {};
  const stored = getStoredStudyPatch(id);
  const params: SettingsRecord = {
    ...studyPalette(id),
    width: valid(LINE_WIDTH_RULE, stored['width']) ?? DEFAULT_LINE_WIDTH,
  };
  for (const [key, rule] of getParameterRules(entry)) params[key] = valid(rule, stored[key]) ?? entry.defaults[key];
  for (const key of findDisorderedPair(params)) params[key] = entry.defaults[key];
  return params;
}

/** Empty for an unknown indicator. */
export function studyParams(id: string): StudyParams {
  return cachePerFrame(`params ${id}`, () => readParams(id) as unknown as StudyParams);
}

const QUIET_MS = 600;
let quietSave: ReturnType<typeof setTimeout> | undefined;

/** Puts the patch in place of the stored one. A `quiet` change is one of many: the diary is saved after the last. */
export function replaceStudyPatch(id: string, patch: Readonly<SettingsRecord>, quiet = false): void {
  const patches = ensureSettingsRecord('chartStudyParams');
  if (Object.keys(patch).length > 0) patches[id] = patch;
  else delete patches[id];
  clearFrameCache();
  clearTimeout(quietSave);
  if (quiet) quietSave = setTimeout(save, QUIET_MS);
  else save();
}

/** Lays a change over the stored patch. An empty change clears it; a colour of null follows the look again. */
export function setStudyParams(id: string, change: unknown, quiet = false): void {
  const entry = study(id);
  if (!entry || !isRecord(change)) return;
  const stored = Object.keys(change).length > 0 ? getStoredStudyPatch(id) : {};
  const wanted = { ...stored, ...change };
  const patch: SettingsRecord = {};
  for (const [key, rule] of [...getParameterRules(entry), ['width', LINE_WIDTH_RULE] as const]) {
    const value = valid(rule, wanted[key]);
    if (rule.kind === 'number') patch[key] = value;
    else {
      const chosen = value ?? valid(rule, stored[key]);
      if (key !== 'width' && chosen !== entry.defaults[key]) patch[key] = chosen;
    }
  }
  for (const role of STUDY_COLORS) patch[role] = studyHex(wanted[role]);
  for (const key of Object.keys(patch)) if (patch[key] == null) delete patch[key];
  for (const key of findDisorderedPair({ ...entry.defaults, ...patch })) delete patch[key];
  replaceStudyPatch(id, patch, quiet);
}

export function resetStudyPalette(id: string): void {
  setStudyParams(id, Object.fromEntries(STUDY_COLORS.map((role) => [role, null])));
}

/** Where it is drawn; the volume stands under the candles unless it was sent to a pane. */
export function studyKind(id: string): StudyKind | 'under' | undefined {
  return id === 'volume' && studyParams(id).overlay ? 'under' : study(id)?.kind;
}

/** So many candles lie between the first one and its first value. */
export function getWarmUpLength(id: string): number {
  const { period = 0, slow = 0, signal = 0, smooth = 0, ma, maPeriod = 0 } = studyParams(id);
  return Math.max(period, slow) + signal + smooth + (ma ? maPeriod : 0);
}

export function studyName(id: string): string {
  const entry = study(id);
  if (!entry) return '';
  const { period, fast, slow, signal, mult, smooth, ma, maType, maPeriod } = studyParams(id);
  const averaged = (over: number): string => (ma ? ` · ${maType.toUpperCase()} ${over}` : '');
  switch (id) {
    case 'macd':
      return `MACD ${fast}, ${slow}, ${signal}`;
    case 'bb':
      return `Bollinger ${period}, ${mult}`;
    case 'stoch':
      return `Stochastic ${period}, ${smooth}`;
    case 'volume':
      return `Volume${averaged(period)}`;
    case 'rsi':
      return `RSI ${period}${averaged(maPeriod)}`;
    default:
      return entry.family ? `${entry.family} ${period}` : entry.name;
  }
}
