/** The money that assets are, or are quoted in: what a dollar costs in it decides their price in dollars. */
import { isBitcoin, isTv } from './assets';
import type { Amounts, Asset, Diary } from '../types';
import { listShownFiatCodes, isFiat } from './currencies';

const DOLLARS: ReadonlySet<string> = new Set(['USD', 'USDT', 'USDC', 'POINT']);

/** Some markets quote in parts of their money, under codes of their own: London, Tel Aviv, Johannesburg, Kuwait, Chicago's grain. */
const PARTS: Readonly<Record<string, readonly [whole: string, parts: number] | undefined>> = {
  GBX: ['GBP', 100],
  ILA: ['ILS', 100],
  ZAC: ['ZAR', 100],
  KWF: ['KWD', 1000],
  USX: ['USD', 100],
};

export function getQuoteCurrency({ cur }: { cur?: string | null | undefined }): string {
  return (cur || 'USD').toUpperCase();
}

/** A price in a currency that has a rate; dollar coins and points count as dollars. */
export function toMajorCurrencyUnit(p: number, cur: string | null | undefined): { p: number; cur: string } {
  const code = getQuoteCurrency({ cur });
  const [whole, parts] = PARTS[code] ?? [];
  if (whole && parts) return { p: p / parts, cur: whole };
  return { p, cur: DOLLARS.has(code) ? 'USD' : code };
}

type Listed = Pick<Asset, 'source' | 'tv' | 'cur'>;

/** Money that is held as such. A unit of it is one unit, whatever a market says: its price follows the dollar's rate. */
export function getHeldFiatCode(asset: Listed | null | undefined): string | null {
  return (asset && isTv(asset) && /^FX_IDC:([A-Z]{3})USD$/.exec(asset.tv ?? '')?.[1]) || null;
}

const moneyOf = (asset: Listed): string => getHeldFiatCode(asset) ?? toMajorCurrencyUnit(1, asset.cur).cur;

/** The assets of a diary that are quoted in a currency, or are that money. */
export function groupAssetsByCurrency({ assets }: Pick<Diary, 'assets'>): (code: string) => readonly string[] {
  const quoted = new Map<string, string[]>();
  for (const asset of assets.filter(isTv)) {
    const money = moneyOf(asset);
    quoted.set(money, [...(quoted.get(money) ?? []), asset.id]);
  }
  // Bitcoin is money, too. Days tell its price also before there is such an asset.
  quoted.set('BTC', assets.every((one) => one.id !== 'BTC' || isBitcoin(one)) ? ['BTC'] : []);
  return (code) => quoted.get(code) ?? [];
}

/** All money whose rates a diary needs: that which it is shown in, and that of its assets. */
export function listFiatCodes({ settings, assets }: Pick<Diary, 'settings' | 'assets'>): string[] {
  return [...new Set([...listShownFiatCodes(settings), ...assets.filter(isTv).map(moneyOf).filter(isFiat)])];
}

/** Of a day: roubles for a dollar, and units of other money. */
export interface DayExchangeRates {
  fx?: number | null;
  fxs?: Amounts | null;
}

/** Units of a currency for one dollar, as the day itself knows it; 0 when it doesn't. */
export function getExchangeRate({ fx, fxs }: DayExchangeRates, code: string): number {
  return Math.max(0, Number(code === 'RUB' ? fx : fxs?.[code]) || 0);
}
