/** All liquidations of the last 24 hours in one figure, kept for the tiles. */
import { rich, T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { html, type Markup } from '../../foundation/text/markup';
import { serverOn } from '../asking/own-server';
import { summary } from './requests';
import { EXS, usd } from './texts';
import type { Split, Summary } from './types';
import { pct } from '../../foundation/text/numbers';
import { facts } from '../../foundation/ui/facts';

const FILE = 'qz-liq-day';

export function dayTotal(): Split | null {
  const kept = store.loadAux<Split>(FILE);
  return kept?.usd == null ? null : kept;
}

export function isFeedDown({ status }: Summary, exchange: string): boolean {
  return status?.[exchange]?.connected === false && Boolean(status[exchange].error);
}

export function hasNoLiveFeed(sum: Summary): boolean {
  return EXS.every(([id]) => isFeedDown(sum, id));
}

/** A server that hears nothing doesn't know that nothing happened. */
export function isUnknown(sum: Summary): boolean {
  return sum.usd === 0 && hasNoLiveFeed(sum);
}

export function keepDayTotal(sum: Summary): void {
  const { usd: total, long, short } = sum;
  if (isUnknown(sum)) return;
  store.saveAux(FILE, { usd: total, long, short, at: Date.now() });
}

/** Never fails. */
export async function refreshTile(): Promise<Summary | null> {
  const answer = serverOn() ? await summary(['h=24']).catch(() => null) : null;
  if (answer) keepDayTotal(answer);
  return answer;
}

export function tileLine(): Markup | '' {
  const day = dayTotal();
  if (!day) return '';
  const share = (part: number): string => pct(part / (day.usd || 1), 0, false);
  const total = rich('За сутки {v}', { v: html`<b>${usd(day.usd)}</b>` });
  const sides = T('лонги {l} · шорты {s}', { l: share(day.long), s: share(day.short) });
  return facts([total, html`<span class="num">${sides}</span>`]);
}
