/** The WebSocket addresses and messages of the exchanges that stream trades. */
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { getValueAtPath } from '../../foundation/type-guards';
import { parseText } from '../exchanges/adapters/adapter';
import { parseBinanceTrade, parseBitgetTrade, parseBybitTrade, type LiveTrade, parseOkxTrade } from './trades';

export interface TradeSocket {
  id: string;
  address(coin: string): string;
  subscription(coin: string): string;
  ping: string;
  /** Reads the trades from a message. Null for other messages. */
  trades(message: unknown): LiveTrade[] | null;
}

const PREFERRED = 'qz-ticks-ws';

function readRows(message: unknown): unknown[] | null {
  const data = getValueAtPath(message, 'data');
  return Array.isArray(data) ? data : null;
}

export const TRADE_SOCKETS: readonly TradeSocket[] = [
  {
    id: 'okx',
    address: () => 'wss://ws.okx.com:8443/ws/v5/public',
    subscription: (coin) => JSON.stringify({ op: 'subscribe', args: [{ channel: 'trades', instId: `${coin}-USDT` }] }),
    ping: 'ping',
    trades: (message) =>
      (getValueAtPath(message, 'arg', 'channel') === 'trades' ? readRows(message)?.flatMap(parseOkxTrade) : null) ??
      null,
  },
  {
    id: 'bybit',
    address: () => 'wss://stream.bybit.com/v5/public/spot',
    subscription: (coin) => JSON.stringify({ op: 'subscribe', args: [`publicTrade.${coin}USDT`] }),
    ping: JSON.stringify({ op: 'ping' }),
    trades: (message) =>
      (parseText(getValueAtPath(message, 'topic')).startsWith('publicTrade.')
        ? readRows(message)?.flatMap(parseBybitTrade)
        : null) ?? null,
  },
  {
    id: 'binance',
    address: (coin) => `wss://stream.binance.com:9443/ws/${coin.toLowerCase()}usdt@aggTrade`,
    // The address already subscribes to the trades. This request is only sent for its response, which shows that the
    // exchange is reachable even when the pair has no trades.
    subscription: () => JSON.stringify({ method: 'LIST_SUBSCRIPTIONS', id: 1 }),
    ping: JSON.stringify({ method: 'LIST_SUBSCRIPTIONS', id: 2 }),
    trades: (message) => (getValueAtPath(message, 'e') === 'aggTrade' ? parseBinanceTrade(message) : null),
  },
  {
    id: 'bitget',
    address: () => 'wss://ws.bitget.com/v2/ws/public',
    subscription: (coin) =>
      JSON.stringify({ op: 'subscribe', args: [{ instType: 'SPOT', channel: 'trade', instId: `${coin}USDT` }] }),
    ping: 'ping',
    trades: (message) =>
      (getValueAtPath(message, 'arg', 'channel') === 'trade' ? readRows(message)?.flatMap(parseBitgetTrade) : null) ??
      null,
  },
];

/**
 * Whether a message says that the exchange won't send the trades, for example because it doesn't list the pair or
 * refuses the user's region.
 */
export function isSubscriptionRejected(message: unknown): boolean {
  return (
    getValueAtPath(message, 'event') === 'error' ||
    getValueAtPath(message, 'success') === false ||
    getValueAtPath(message, 'error') != null
  );
}

/** Returns the exchanges in the order in which they are tried. The one that worked last on this device comes first. */
export function listTradeSocketsByPreference(): TradeSocket[] {
  const preferred = getLocalItem(PREFERRED);
  return TRADE_SOCKETS.toSorted((a, b) => Number(b.id === preferred) - Number(a.id === preferred));
}

export function storePreferredSocketExchange(exchangeId: string): void {
  if (getLocalItem(PREFERRED) !== exchangeId) setLocalItem(PREFERRED, exchangeId);
}
