/** The money that shares are quoted in. */
import { isTv } from './assets';
import type { Diary } from '../types';

const DOLLARS: ReadonlySet<string> = new Set(['USD', 'USDT', 'USDC', 'POINT']);

/** Some markets quote in parts of their money, under codes of their own: London, Tel Aviv, Johannesburg, Kuwait, Chicago's grain. */
const PARTS: Readonly<Record<string, readonly [whole: string, parts: number] | undefined>> = {
  GBX: ['GBP', 100],
  ILA: ['ILS', 100],
  ZAC: ['ZAR', 100],
  KWF: ['KWD', 1000],
  USX: ['USD', 100],
};

export function currencyOf({ cur }: { cur?: string | null | undefined }): string {
  return (cur || 'USD').toUpperCase();
}

/** A price in a currency that has a rate; dollar coins and points count as dollars. */
export function inWhole(p: number, cur: string | null | undefined): { p: number; cur: string } {
  const code = currencyOf({ cur });
  const [whole, parts] = PARTS[code] ?? [];
  if (whole && parts) return { p: p / parts, cur: whole };
  return { p, cur: DOLLARS.has(code) ? 'USD' : code };
}

/** The shares of a diary that are quoted in a currency: what a dollar costs in it decides their closes in dollars. */
export function quotedIn({ assets }: Pick<Diary, 'assets'>): (code: string) => readonly string[] {
  const shares = new Map<string, string[]>();
  for (const { id, cur } of assets.filter(isTv)) {
    const money = inWhole(1, cur).cur;
    shares.set(money, [...(shares.get(money) ?? []), id]);
  }
  return (code) => shares.get(code) ?? [];
}
