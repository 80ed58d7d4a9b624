/** Small texts that the rooms of this floor say alike. */
import { sourceOf } from '../app/rates/rate-source';
import { engine } from '../diary/engine';
import { T } from '../foundation/i18n';
import { icon } from '../foundation/icons';
import { html, type Markup } from '../foundation/text/markup';
import { cb } from '../market/rates/cb';
import { curSym } from '../foundation/text/money';
import { num } from '../foundation/text/numbers';

/** The parts that are there, with dots between them. */
export function joinWithDots(...parts: readonly (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}

export function rateText(code: string, rate: number | null | undefined): string {
  return rate != null && rate > 0 ? `${num(rate, rate < 10 ? 4 : 2)}\u00a0${curSym(code)}` : '—';
}

/** Who counts a currency where neither the exchangers nor the person do. */
export const getOfficialSourceName = (code: string): string => cb.srcName(sourceOf(code));

/** Who told the rate of now: the market may stand in for a bank. */
export function sourceName(code: string, source: string): string {
  if (source === 'bestchange') return 'BestChange';
  return source === 'manual' ? T('Свой курс') : cb.srcName(engine.fxLive(code).cb?.src || sourceOf(code));
}

export function hint(text: string): Markup {
  return html`<p class="hint">${text}</p>`;
}

export function renderSettingsWarning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}${text}</p>`;
}
