/**
 * Determines an instrument's type, such as coin, share or commodity. Also formats the tickers of tokens that represent
 * shares, funds or commodities, and describes what they represent.
 */
import { T } from '../../foundation/i18n';
import { isStockToken } from '../../foundation/pictures/stock-tokens';
import { isTokenizedShare } from '../../market/exchanges/exchanges';
import type { InstrumentInfo } from '../tabs/instrument-info';
import {
  type Commodity,
  COMMODITY_TOKENS,
  COMMODITY_FUNDS,
  INDEX_TOKENS,
  CURRENCY_TOKENS,
  TOKENIZED_US_SHARES,
} from './known-tokens';

export type InstrumentType = 'crypto' | 'stock' | 'index' | 'commodity' | 'currency' | 'futures';

/** Matches names such as "OIL(USOON)", in which an exchange's own name precedes the token's ticker. */
const NAME_WITH_TOKEN = /^([A-Z0-9]+)\(([A-Z0-9]+)\)$/;
const FUND_TOKEN = /^(?:[XR]([A-Z]{3,4})|([A-Z]{3,4})(?:ON|[XGB]))$/;
const COMMODITY_TICKER = /GOLD|SILVER|OIL|XAU|XAG|XPT|XPD|PLATINUM|PALLADIUM|COPPER|BRENT|WTI/;

/** The commodity that a token represents; null for any other token. */
export function getCommodityOfToken(token: string): Commodity | null {
  const upperCaseToken = token.toUpperCase();
  const base = NAME_WITH_TOKEN.exec(upperCaseToken)?.[2] ?? upperCaseToken;
  const fund = FUND_TOKEN.exec(base);
  return COMMODITY_TOKENS.get(base) ?? COMMODITY_FUNDS.get(fund?.[1] ?? fund?.[2] ?? '') ?? null;
}

/** The instrument type of a token on a crypto exchange. Tokens of index funds count as stocks. */
export function getTokenType(token: string): InstrumentType {
  const base = token.toUpperCase();
  if (getCommodityOfToken(base)) return 'commodity';
  if (CURRENCY_TOKENS.has(base)) return 'currency';
  const isShare =
    INDEX_TOKENS.has(base) ||
    isTokenizedShare(base) ||
    (base.endsWith('X') && TOKENIZED_US_SHARES.has(base.slice(0, -1)));
  return isShare ? 'stock' : 'crypto';
}

/** The instrument type by the details that TradingView gives; empty if it is unknown. */
export function getTypeFromTradingView(givenType = '', typespecs = '', ticker = ''): InstrumentType | '' {
  const [type, specs] = [givenType.toLowerCase(), typespecs.toLowerCase()];
  const is = (...types: string[]): boolean => types.includes(type);
  if (is('crypto', 'spot', 'swap') || (specs.includes('crypto') && !is('futures'))) return 'crypto';
  if (is('futures') || ticker.endsWith('!')) return 'futures';
  if (is('forex', 'currency')) return 'currency';
  if (is('index') || specs.includes('index')) return 'index';
  if (is('stock', 'dr', 'fund', 'structured') || /etf|common|preferred/.test(specs)) return 'stock';
  const isCommodity = /commodit|metal|energy|agri/.test(specs) || COMMODITY_TICKER.test(ticker.toUpperCase());
  return isCommodity || is('commodity', 'cfd') ? 'commodity' : '';
}

export function getInstrumentType({
  asset,
  quote,
  market,
}: Pick<InstrumentInfo, 'asset' | 'quote' | 'market'>): InstrumentType | '' {
  if (market.src === 'tv') return getTypeFromTradingView(asset?.tvType ?? quote?.type, '', market.sym);
  if (asset && isStockToken(asset.ticker)) return getTokenType(asset.ticker);
  return isStockToken(quote?.name) ? 'stock' : getTokenType(market.sym.replace(/[-_]?USDT$/i, ''));
}

export function formatTokenTicker(token: string): string {
  const [, exchangeName, innerToken] = NAME_WITH_TOKEN.exec(token) ?? [];
  if (innerToken) return innerToken === 'XAUT' ? token : `${exchangeName} (${formatTokenTicker(innerToken)})`;
  return isTokenizedShare(token) ? `${token.slice(0, -2)}on` : token;
}

/**
 * Describes what a token represents: which commodity, which index fund, or just that it is a stock. Returns an empty
 * text for coins and currencies.
 */
export function getTokenDescription(token: string): string {
  const commodity = getCommodityOfToken(token);
  const index = INDEX_TOKENS.get(token);
  if (commodity) return `${T(commodity[0])} · ${commodity[1]}`;
  if (index) return `${T('Индексный фонд')} · ${index}`;
  return getTokenType(token) === 'stock' ? T('Токен акции') : '';
}
