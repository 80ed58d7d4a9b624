/**
 * The currencies in which assets are quoted. The dollar price of an asset depends on the exchange rate of its currency.
 */
import { isBitcoin, isPricedByTradingView } from './assets';
import type { Amounts, Asset, Diary } from '../types';
import { listShownFiatCodes, isNonDollarFiat } from './currencies';

const DOLLAR_CODES: ReadonlySet<string> = new Set(['USD', 'USDT', 'USDC', 'POINT']);

/**
 * Codes for fractions of a currency, such as pence, in which some markets quote: London, Tel Aviv, Johannesburg,
 * Kuwait, and Chicago for grain.
 */
const MINOR_UNITS: Readonly<Record<string, readonly [whole: string, parts: number] | undefined>> = {
  GBX: ['GBP', 100],
  ILA: ['ILS', 100],
  ZAC: ['ZAR', 100],
  KWF: ['KWD', 1000],
  USX: ['USD', 100],
};

export function getQuoteCurrency({ cur: currency }: { cur?: string | null | undefined }): string {
  return (currency || 'USD').toUpperCase();
}

/**
 * Converts a price in a minor unit, such as pence, to the currency itself. Dollar stablecoins and index points count as
 * dollars.
 */
export function convertToMajorCurrencyUnit(
  price: number,
  currency: string | null | undefined,
): { p: number; cur: string } {
  const code = getQuoteCurrency({ cur: currency });
  const [whole, parts] = MINOR_UNITS[code] ?? [];
  if (whole && parts) return { p: price / parts, cur: whole };
  return { p: price, cur: DOLLAR_CODES.has(code) ? 'USD' : code };
}

type QuotedAsset = Pick<Asset, 'source' | 'tv' | 'cur'>;

/**
 * Returns the currency code of an asset that is itself a currency, for example euros held in cash; null for any other
 * asset. The dollar price of such an asset is computed from the exchange rate, not from a market quote.
 */
export function getNonDollarFiatCurrency(asset: QuotedAsset | null | undefined): string | null {
  return (asset && isPricedByTradingView(asset) && /^FX_IDC:([A-Z]{3})USD$/.exec(asset.tv ?? '')?.[1]) || null;
}

/**
 * Returns the currency in which an asset is quoted. For a national currency that is held as an asset, this is the
 * currency itself.
 */
export const getAssetCurrency = (asset: QuotedAsset): string =>
  getNonDollarFiatCurrency(asset) ?? convertToMajorCurrencyUnit(1, asset.cur).cur;

/**
 * Returns a function that lists the ids of the assets whose dollar price depends on a currency: assets that TradingView
 * quotes in this currency, and the currency itself if it is held as an asset. For "BTC" the function returns bitcoin,
 * unless another asset has the id "BTC".
 */
export function createAssetsByCurrencyLookup({
  assets,
}: Pick<Diary, 'assets'>): (currency: string) => readonly string[] {
  const quoted = new Map<string, string[]>();
  for (const asset of assets.filter(isPricedByTradingView)) {
    const money = getAssetCurrency(asset);
    quoted.set(money, [...(quoted.get(money) ?? []), asset.id]);
  }
  // Bitcoin counts as a currency, too. Days store its price even if the diary has no such asset.
  quoted.set('BTC', assets.every((one) => one.id !== 'BTC' || isBitcoin(one)) ? ['BTC'] : []);
  return (currency) => quoted.get(currency) ?? [];
}

/**
 * The national currencies whose exchange rates to the dollar a diary needs: the ruble, the other currencies in which
 * amounts can be shown, and the currencies in which assets are quoted or that are held as assets.
 */
export function listRequiredFiatCodes({ settings, assets }: Pick<Diary, 'settings' | 'assets'>): string[] {
  return [
    ...new Set([
      ...listShownFiatCodes(settings),
      ...assets.filter(isPricedByTradingView).map(getAssetCurrency).filter(isNonDollarFiat),
    ]),
  ];
}

/** A day's exchange rates: rubles for one dollar (`fx`), and units of other currencies for one dollar (`fxs`). */
export interface DayExchangeRates {
  fx?: number | null;
  fxs?: Amounts | null;
}

/** Units of a currency for one dollar, or 0 when the day has no rate of it. */
export function getUnitsPerDollarOrZero({ fx, fxs }: DayExchangeRates, currency: string): number {
  return Math.max(0, Number(currency === 'RUB' ? fx : fxs?.[currency]) || 0);
}
