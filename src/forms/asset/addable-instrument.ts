/** Finds the asset that the user can add from an instrument on a chart. */
import { getQuoteFigures } from '../../app/quotes/quote-display';
import { getQuoteName } from '../../app/quotes/quote-rows';
import { engine } from '../../diary/engine';
import { currency } from '../../market/currency';
import { getCommonPairSymbol, getCoinOfPair, isTokenizedShare } from '../../market/exchanges/exchanges';
import { tv } from '../../market/shares/tv';
import type { QuoteItem } from '../../market/types';
import { createPendingAsset } from './pending-asset';
import { findAssetWithSameInstrument } from './existing-asset';
import type { InstrumentMatch } from './instrument-search';
import { DOLLAR_CODE } from './currency-search';

const CURRENCY_PAIR = /^([A-Z]{3})([A-Z]{3})$/;

/**
 * Returns the asset of a crypto pair. The exchange that the chart shows doesn't matter, because the asset is valued at
 * the average price of all exchanges, or at one dollar if it is a stablecoin.
 */
function matchPair(pair: string, price: number | null): InstrumentMatch {
  const base = getCoinOfPair(null, pair);
  const builtin = engine.BUILTIN.find(({ ticker }) => ticker === base);
  return builtin
    ? { kind: 'builtin', id: builtin.id }
    : { kind: 'pair', pair: { sym: pair, base, p: price, stock: isTokenizedShare(base) } };
}

const isCurrencyCode = (code: string): boolean => code === DOLLAR_CODE || currency.info(code).country !== null;

/**
 * Returns the first currency of a currency pair, for example the euro for EURUSD and for EURRUB. Returns null if the
 * symbol isn't a pair of national currencies.
 */
function matchCurrency(symbol: string): InstrumentMatch | null {
  const [, code = '', other = ''] = CURRENCY_PAIR.exec(symbol) ?? [];
  return isCurrencyCode(code) && isCurrencyCode(other) ? { kind: 'money', code, name: currency.name(code) } : null;
}

function matchListedInstrument(item: QuoteItem): InstrumentMatch | null {
  const { sym, type = '', cur = '', logo = null, sub2 } = item;
  const [exchange = '', symbol = sym] = sym.split(':');
  const pair =
    tv.isCrypto({ type, typespecs: '' }) || symbol === 'USDTUSD' ? `${getCoinOfPair(null, symbol)}USDT` : null;
  if (pair) return matchPair(pair, null);
  const found = {
    tv: sym,
    symbol,
    name: sub2 || getQuoteName(item),
    type,
    typespecs: '',
    exchange,
    cur,
    country: '',
    logo,
  };
  return matchCurrency(symbol) ?? { kind: 'listed', found };
}

function matchQuoteItem(item: QuoteItem): InstrumentMatch | null {
  if (item.src === 'tv') return matchListedInstrument(item);
  const pair = getCommonPairSymbol(item.src, item.sym);
  return pair ? matchPair(pair, getQuoteFigures(item).p) : null;
}

/**
 * Finds the asset that can be added from an instrument. Returns null if the portfolio already has the asset, or if the
 * instrument can't provide its price, for example a crypto pair that isn't traded against USDT. An archived asset can
 * be added again.
 */
export function findAddableInstrument(item: QuoteItem): InstrumentMatch | null {
  const match = matchQuoteItem(item);
  const picked = match && createPendingAsset(match);
  if (!picked) return null;
  const isInPortfolio = picked.builtin
    ? engine.activeAssets().some(({ ticker }) => ticker === picked.ticker)
    : findAssetWithSameInstrument(picked)?.archived === false;
  return isInPortfolio ? null : match;
}
