import { DOCUMENT_FLAGS } from '../opening/migrate';
import type { Settings } from '../settings';
import type { Diary } from '../types';

/** The settings that stay with a portfolio. Every other one belongs to the app. */
export const OWN = [
  'portfolioName',
  'setup',
  'useCats',
  'kpiCat',
  'catsShown',
  'closesGraded',
  'preloadSeen',
  'pfKind',
] as const satisfies readonly (keyof Settings)[];

/** The rates of the moment, and what went wrong with them: every device hears its own. */
export const RATES_OF_NOW = [
  'fxBest',
  'fxBestErr',
  'fxCbr',
  'fxLive',
  'fxErr',
] as const satisfies readonly (keyof Settings)[];

const STAYING: ReadonlySet<string> = new Set([...OWN, ...DOCUMENT_FLAGS]);

export function ofPortfolio(settings: Partial<Settings>): Partial<Settings> {
  return Object.fromEntries(Object.entries(settings).filter(([key]) => STAYING.has(key)));
}

export function ofApp(settings: Partial<Settings>): Partial<Settings> {
  return Object.fromEntries(Object.entries(settings).filter(([key]) => !STAYING.has(key)));
}

/** The app's settings and its alerts go along to the portfolio that opens, as the same records. */
export function carry(from: Diary, to: Diary): void {
  to.settings = { ...to.settings, ...ofApp(from.settings) };
  to.alerts = from.alerts ?? [];
  to.alertLog = from.alertLog ?? [];
}
