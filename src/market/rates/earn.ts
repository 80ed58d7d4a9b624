/** The staking and savings products of the default exchange, from its website. */
import { isOlderThan } from '../../foundation/time/age';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { round } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { getValueAtPath, arrayOrEmpty } from '../../foundation/type-guards';
import { parseNumber, parseText } from '../exchanges/adapters/adapter';
import { getTickerAt } from '../exchanges/renamed-coins';

export interface EarnProduct {
  id: string;
  /** The coin's ticker. */
  cur: string;
  flex: boolean;
  /** The term in days; 0 for a flexible product. */
  days: number;
  /** The yearly interest in per cent, which is the sum of `base` and `bonus`. */
  apr: number;
  base: number;
  bonus: number;
  min: number | null;
  max: number | null;
  newUser: boolean;
  soldOut: boolean;
}

const SITE = `https://${DATA_SOURCE_HOSTS.mexcSite}`;
const LIST = `${SITE}/api/financialactivity/financial/products/list/V2`;
const HEADERS = { Referer: `${SITE}/earn`, 'Accept-Language': 'en-US,en;q=0.9' };
const KEPT_MS = 30 * 60_000;

let cachedProducts: { ts: number; list: EarnProduct[] } | null = null;

function parsePositiveNumber(value: unknown): number | null {
  const number = parseNumber(value);
  return number !== null && number > 0 ? number : null;
}

function readProduct(row: unknown, group: unknown): EarnProduct {
  const base = parseNumber(getValueAtPath(row, 'baseApr')) ?? 0;
  const bonus = parseNumber(getValueAtPath(row, 'subsidyApr')) ?? 0;
  return {
    id: parseText(getValueAtPath(row, 'financialId')),
    cur: (parseText(getValueAtPath(row, 'currency')) || parseText(getValueAtPath(group, 'currency'))).toUpperCase(),
    flex: getValueAtPath(row, 'investPeriodType') !== 'FIXED' && getValueAtPath(row, 'financialType') !== 'FIXED',
    days: parseNumber(getValueAtPath(row, 'fixedInvestPeriodCount')) ?? 0,
    apr: round(base + bonus, 4),
    base,
    bonus,
    min: parsePositiveNumber(getValueAtPath(row, 'minPledgeQuantity')),
    max: parsePositiveNumber(getValueAtPath(row, 'perPledgeMaxQuantity')),
    newUser: getValueAtPath(row, 'memberType') === 'EFTD',
    soldOut: Boolean(getValueAtPath(row, 'soldOut')),
  };
}

function parseResponse(answer: { status: number; text: string | null }): unknown {
  try {
    return JSON.parse(answer.text ?? '');
  } catch {
    throw new Error(answer.status >= 400 ? `HTTP ${answer.status}` : T('Некорректный ответ сервера'));
  }
}

async function mexc(force = false): Promise<EarnProduct[]> {
  if (!force && cachedProducts && !isOlderThan(cachedProducts.ts, KEPT_MS)) return cachedProducts.list;
  const answer = await net.request('GET', LIST, HEADERS, '', 15_000);
  const body = parseResponse(answer);
  const groups = getValueAtPath(body, 'data');
  if (getValueAtPath(body, 'code') !== 0 || !Array.isArray(groups))
    throw new Error(parseText(getValueAtPath(body, 'msg')) || `HTTP ${answer.status}`);
  const list = groups.flatMap((group) =>
    arrayOrEmpty(getValueAtPath(group, 'financialProductList')).map((row) => readProduct(row, group)),
  );
  cachedProducts = { ts: Date.now(), list };
  return list;
}

/**
 * Returns the tickers under which the exchange may list a coin's products. A coin may have a new ticker. A tokenised
 * share has "ON" at the end of its ticker, which the exchange may leave out. Short tickers such as "TON" are ordinary
 * coins.
 */
function listTickerSpellings(ticker: string): string[] {
  const name = ticker.toUpperCase();
  return [name, name.length > 3 && name.endsWith('ON') ? name.slice(0, -2) : getTickerAt(name, Date.now(), 'mexc')];
}

function forCoin(list: readonly EarnProduct[], ticker: string): EarnProduct[] {
  const names = listTickerSpellings(ticker);
  return list
    .filter(({ cur }) => names.includes(cur))
    .toSorted(
      (a, b) =>
        Number(a.soldOut) - Number(b.soldOut) ||
        Number(b.flex) - Number(a.flex) ||
        a.days - b.days ||
        Number(a.newUser) - Number(b.newUser) ||
        b.apr - a.apr,
    );
}

export const earn = { mexc, forCoin };

QZ.earn = earn;
