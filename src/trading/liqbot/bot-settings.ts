/** The liquidation bot's settings. They are stored in the diary's settings, and all charts share them. */
import { engine } from '../../diary/engine';
import { isCalendarDay } from '../../foundation/time/days';
import { isRecord } from '../../foundation/type-guards';
import { parseNonNegativeNumberOr, parseChoice } from '../bot-forms/parse-settings';
import { parseRiskLevel } from './engine/strategies';
import type { LiquidationBotSettings } from './engine/types';

/** The leverages that the bot's form offers. */
export const BOT_LEVERAGES = [1, 2, 3, 5, 10, 20, 25, 50] as const;

/** The timeframes that the bot's form offers, each with its Russian label. */
export const BOT_TIMEFRAMES = [
  ['1m', '1м'],
  ['5m', '5м'],
  ['15m', '15м'],
  ['1h', '1ч'],
  ['4h', '4ч'],
] as const;

/** The settings of a new user. They also replace stored values that are invalid. */
export const DEFAULT_BOT_SETTINGS: Readonly<LiquidationBotSettings> = {
  dep: 1000,
  lev: 5,
  size: 20,
  dir: 'both',
  logic: 'revert',
  thr: 0,
  sl: 1,
  tp: 2,
  bars: 60,
  fee: 0.05,
  risk: 'neutral',
  mode: 'test',
  days: 7,
  tf: '',
  from: '',
  to: '',
};

export const NUMERIC_SETTINGS = ['dep', 'lev', 'size', 'thr', 'sl', 'tp', 'bars', 'fee', 'days'] as const;

/** Returns the stored settings object itself, in which missing or invalid values have been replaced by defaults. */
export function getLiquidationBotSettings(): LiquidationBotSettings {
  const diarySettings = engine.get()?.settings;
  const stored = isRecord(diarySettings?.['liqBot']) ? diarySettings['liqBot'] : {};
  if (diarySettings) diarySettings['liqBot'] = stored;
  const validSettings: LiquidationBotSettings = {
    ...DEFAULT_BOT_SETTINGS,
    dir: parseChoice(stored['dir'], ['long', 'short'], 'both'),
    logic: parseChoice(stored['logic'], ['follow'], 'revert'),
    risk: parseRiskLevel(stored['risk']),
    mode: parseChoice(stored['mode'], ['sim', 'demo'], 'test'),
    tf: BOT_TIMEFRAMES.find(([code]) => code === stored['tf'])?.[0] ?? '',
  };
  for (const name of NUMERIC_SETTINGS)
    validSettings[name] = parseNonNegativeNumberOr(stored[name], DEFAULT_BOT_SETTINGS[name]);
  for (const name of ['from', 'to'] as const) if (isCalendarDay(stored[name])) validSettings[name] = stored[name];
  validSettings.dep ||= DEFAULT_BOT_SETTINGS.dep;
  return Object.assign(stored, validSettings);
}
