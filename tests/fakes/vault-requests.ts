/**
 * Decides which requests the vault may send to exchanges. It may read certain paths, and send orders, cancellations and
 * redemptions that are built here from checked fields.
 */
import type { DemoExchange } from '../../server/simulated/accounts/demo-keys';

/**
 * Both patterns are anchored at each end, so "/api/v5/account/balance" passes, while the same path
 * with "/x" or a query after it doesn't. The vault therefore cuts off the query before it asks.
 */
const READ = {
  okx: /^\/api\/v5\/(?:account\/(?:config|balance)|asset\/(?:balances|bills|convert\/history|(?:deposit|withdrawal)-history)|finance\/(?:savings\/balance|staking-defi\/orders-active)|trade\/(?:fills|fills-history|orders-pending))$/,
  binance:
    /^\/(?:api\/v3\/(?:account|myTrades|openOrders)|sapi\/v1\/(?:account\/apiRestrictions|asset\/(?:assetDividend|dribblet|transfer)|capital\/(?:deposit\/hisrec|withdraw\/history)|simple-earn\/(?:flexible|locked)\/position|sub-account\/transfer\/subUserHistory))$/,
};
/**
 * The part before the quote currency has at most 15 characters. OKX needs the hyphen, as in
 * "BTC-USDT", and Binance must not have it, as in "BTCUSDT".
 */
const PAIR = { okx: /^[A-Z0-9]{1,15}-(?:USDT|USDC)$/, binance: /^[A-Z0-9]{1,15}(?:USDT|USDC)$/ };
/**
 * The lookahead demands a digit other than zero, so "0.05" passes and "0.00" doesn't. Signs,
 * exponents and a bare ".5" fail too.
 */
const AMOUNT = /^(?=.*[1-9])\d{1,15}(?:\.\d{1,18})?$/;
const NUMBER = /^\d{1,30}$/;

type Wanted = Readonly<Record<string, unknown>>;
/** A request, or a text with the reason for refusing it. */
type Built = readonly [call: string, params: Record<string, string>] | string;

/**
 * A number from the parsed JSON fails even if its digits would fit: "500" can pass, 500 can't.
 */
function matches(value: unknown, form: RegExp): value is string {
  return typeof value === 'string' && form.test(value);
}

export function isReadAllowed(ex: DemoExchange, path: string): boolean {
  return READ[ex].test(path);
}

function createOrder(ex: DemoExchange, inst: string, { side, type, qty, quote, px }: Wanted): Built {
  if (!matches(side, /^(?:buy|sell)$/)) return 'bad side';
  if (!matches(type, /^(?:market|limit)$/)) return 'bad type';
  // Only a market buy can be sized by the sum to spend. If it has both `quote` and `qty`, `quote`
  // wins; in other orders `quote` is ignored.
  const bySum = type === 'market' && side === 'buy' && quote !== undefined;
  const size = bySum ? quote : qty;
  if (!matches(size, AMOUNT) || (type === 'limit' && !matches(px, AMOUNT))) return 'bad number';
  if (ex === 'okx') {
    // `sz` alone doesn't tell its currency. A market buy with `quote` "50" gets "quote_ccy", so it
    // spends 50 USDT instead of buying 50 coins.
    const how: Record<string, string> =
      type === 'limit' ? { px: String(px) } : { tgtCcy: bySum ? 'quote_ccy' : 'base_ccy' };
    return ['POST /api/v5/trade/order', { instId: inst, tdMode: 'cash', side, ordType: type, sz: size, ...how }];
  }
  const what = {
    symbol: inst,
    side: side.toUpperCase(),
    type: type.toUpperCase(),
    [bySum ? 'quoteOrderQty' : 'quantity']: size,
  };
  return ['POST /api/v3/order', type === 'limit' ? { ...what, price: String(px), timeInForce: 'GTC' } : what];
}

function createRedemption(ex: DemoExchange, { ccy, amt, ordId, productId, positionId }: Wanted): Built {
  // A `positionId` that is present but malformed is refused. It doesn't fall through to the
  // flexible product, which would redeem something else.
  if (ex === 'binance' && positionId !== undefined)
    return matches(positionId, NUMBER) ? ['POST /sapi/v1/simple-earn/locked/redeem', { positionId }] : 'bad position';
  if (ex === 'binance')
    return matches(productId, /^\w{1,30}$/)
      ? ['POST /sapi/v1/simple-earn/flexible/redeem', { productId, redeemAll: 'true' }]
      : 'bad product';
  if (ordId !== undefined)
    return matches(ordId, NUMBER) ? ['POST /api/v5/finance/staking-defi/redeem', { ordId }] : 'bad order';
  if (!matches(ccy, /^[A-Z0-9]{1,15}$/)) return 'bad currency';
  return matches(amt, AMOUNT)
    ? ['POST /api/v5/finance/savings/purchase-redempt', { ccy, amt, side: 'redempt' }]
    : 'bad number';
}

/**
 * Copies only checked fields into the request, so extra fields in `wanted` never reach an
 * exchange. The caller tells a refusal from a request by its being a string.
 */
export function createTradeRequest(ex: DemoExchange, wanted: Wanted): Built {
  const { kind, inst, orderId } = wanted;
  if (kind === 'redeem') return createRedemption(ex, wanted);
  if (kind !== 'order' && kind !== 'cancel') return 'not allowed';
  // Redemptions have returned by now, as they name no pair.
  if (!matches(inst, PAIR[ex])) return 'bad instrument';
  if (kind === 'order') return createOrder(ex, inst, wanted);
  if (!matches(orderId, NUMBER)) return 'bad order';
  return ex === 'okx'
    ? ['POST /api/v5/trade/cancel-order', { instId: inst, ordId: orderId }]
    : ['DELETE /api/v3/order', { symbol: inst, orderId }];
}
