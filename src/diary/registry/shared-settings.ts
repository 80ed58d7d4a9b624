import { DOCUMENT_FLAGS } from '../opening/migrate';
import type { RatesOfNow, Settings } from '../settings';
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

/** No change of them is the person's. */
export const RATES_OF_NOW = Object.keys({
  fxBest: true,
  fxBestErr: true,
  fxCbr: true,
  fxLive: true,
  fxErr: true,
} satisfies Record<keyof RatesOfNow, true>) as (keyof RatesOfNow)[];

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
