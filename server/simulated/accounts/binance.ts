/**
 * Simulates Binance's private API. As in the original, trades are listed by pair, deposits and withdrawals by period,
 * and the time of a withdrawal is a text.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { pair } from '../coins';
import { createBinanceError } from '../exchanges/binance';
import { type ServiceAnswer, json, number } from '../service';
import { type Account, getFeeCoin, type BalanceChange, type OrderRefusal, type TransferStatus } from './account';
import { type PrivateApi, type SignedRequest, txId, units } from './private-api';

const REFUSED: Readonly<Record<OrderRefusal, readonly [msg: string, code: number]>> = {
  pair: ['Invalid symbol.', -1121],
  lot: ['Filter failure: LOT_SIZE', -1013],
  small: ['Filter failure: NOTIONAL', -1013],
  funds: ['Account has insufficient balance for requested action.', -2010],
  gone: ['Unknown order sent.', -2011],
};
const NOT_PERMITTED = json({ code: -2015, msg: 'Invalid API-key, IP, or permissions for action.' }, 401);
const TRANSFERS = new Map<unknown, BalanceChange['kind']>([
  ['MAIN_FUNDING', 'lent'],
  ['FUNDING_MAIN', 'returned'],
]);

const asDate = (ts: number): string => new Date(ts).toISOString().slice(0, 19).replace('T', ' ');

/** The balances of an account. Coins in flexible Earn are listed with the prefix "LD". */
function balances(account: Account) {
  const spot = [...account.spot].filter(([, qty]) => qty > 1e-9);
  return [
    ...spot.map(([asset]) => ({ asset, free: units(account.free(asset)), locked: units(account.locked(asset)) })),
    ...account.positions.flatMap(({ code, qty, term }) =>
      term ? [] : { asset: `LD${code}`, free: units(qty), locked: units(0) },
    ),
  ];
}

function myTrades({ account, params }: SignedRequest): ServiceAnswer {
  const tradedPair = pair('binance', params.get('symbol'));
  if (!tradedPair) return createBinanceError(...REFUSED.pair);
  const [fromId, limit] = [number(params.get('fromId')), Math.min(1000, number(params.get('limit')) ?? 500)];
  const all = account.deals.filter((deal) => deal.pair === tradedPair && deal.ts >= (fromId ?? 0));
  return json(
    (fromId === undefined ? all.slice(-limit) : all.slice(0, limit)).map((deal) => ({
      symbol: tradedPair.sym,
      id: deal.ts,
      orderId: deal.order,
      price: units(deal.px),
      qty: units(deal.qty),
      quoteQty: units(deal.qty * deal.px),
      commission: units(deal.fee),
      commissionAsset: getFeeCoin(deal),
      time: deal.ts,
      isBuyer: deal.side === 'buy',
    })),
  );
}

/** The balance changes of the requested period, newest first, or null if the period is longer than Binance allows. */
function within({ account, params, now }: SignedRequest, kind: BalanceChange['kind'] | undefined) {
  const to = number(params.get('endTime')) ?? now;
  const from = number(params.get('startTime')) ?? to - 90 * DAY;
  if (to - from > 90 * DAY) return null;
  return account.moves.filter((change) => change.kind === kind && from <= change.ts && change.ts <= to).toReversed();
}

const DEPOSITS: Readonly<Record<TransferStatus, number>> = { waits: 0, credited: 6, done: 1, refused: 7 };
const WITHDRAWALS: Readonly<Record<TransferStatus, number>> = { waits: 4, credited: 6, done: 6, refused: 5 };

function capital(request: SignedRequest, kind: 'deposit' | 'withdrawal'): ServiceAnswer {
  const rows = within(request, kind)?.map((change) => {
    const { code, qty, fee, ts } = change;
    const stage = request.account.stage(change, request.now);
    const shared = { id: String(ts), coin: code, amount: String(qty), txId: txId(ts), walletType: 0 };
    if (kind === 'deposit') return { ...shared, status: DEPOSITS[stage], insertTime: ts };
    return {
      ...shared,
      status: WITHDRAWALS[stage],
      transactionFee: String(fee),
      applyTime: asDate(ts),
      completeTime: asDate(ts + 200_000),
    };
  });
  return rows ? json(rows) : createBinanceError('Time interval must be within 0-90 days', -4047);
}

/** Binance leaves out `rows` if the list is empty. */
function transfers(request: SignedRequest): ServiceAnswer {
  const { params } = request;
  const type = params.get('type');
  const size = number(params.get('size')) ?? 10;
  const current = number(params.get('current')) ?? 1;
  const all = within(request, TRANSFERS.get(type)) ?? [];
  const rows = all.slice((current - 1) * size, current * size).map(({ code, qty, ts }) => ({
    asset: code,
    amount: String(qty),
    type,
    status: 'CONFIRMED',
    tranId: ts,
    timestamp: ts,
  }));
  return json({ total: all.length, ...(rows.length > 0 && { rows }) });
}

function earn({ account, now }: SignedRequest, isLocked: boolean): ServiceAnswer {
  const rows = account.positions
    .filter(({ term }) => Boolean(term) === isLocked)
    .map(({ id, code, qty, term }) =>
      term
        ? {
            positionId: Number(id),
            asset: code,
            amount: units(qty),
            canRedeemEarly: term.early,
            redeemDate: String(Math.ceil(now / (30 * DAY)) * 30 * DAY),
          }
        : { productId: id, asset: code, totalAmount: units(qty), canRedeem: true },
    );
  return json({ rows, total: rows.length });
}

function ofOrder(result: number | OrderRefusal, { params, now }: SignedRequest): ServiceAnswer {
  return typeof result === 'number'
    ? json({ symbol: params.get('symbol'), orderId: result, transactTime: now })
    : createBinanceError(...REFUSED[result]);
}

function order(request: SignedRequest): ServiceAnswer {
  const { account, params, now } = request;
  const [qty, sum, limit] = ['quantity', 'quoteOrderQty', 'price'].map((name) => number(params.get(name)));
  const side = params.get('side') === 'SELL' ? 'sell' : 'buy';
  return ofOrder(account.place({ pair: pair('binance', params.get('symbol')), side, qty, sum, limit }, now), request);
}

function redeem({ account, params, now }: SignedRequest): ServiceAnswer {
  const position = account.positions.find(({ id }) => id === (params.get('productId') ?? params.get('positionId')));
  return account.redeem(position)
    ? createBinanceError('Redeem is not allowed.', -6007)
    : json({ redeemId: now, success: true });
}

const CALLS = new Map<string, PrivateApi>([
  [
    'GET /api/v3/account',
    ({ account }) =>
      json({ uid: 354_937_868, accountType: 'SPOT', canTrade: true, canWithdraw: true, balances: balances(account) }),
  ],
  [
    'GET /sapi/v1/account/apiRestrictions',
    ({ signer }) =>
      json({
        ipRestrict: false,
        enableReading: true,
        enableSpotAndMarginTrading: signer !== 'read',
        enableWithdrawals: signer === 'withdraw',
      }),
  ],
  ['GET /api/v3/myTrades', myTrades],
  [
    'GET /api/v3/openOrders',
    ({ account }) =>
      json(
        account.orders.map(({ id, pair: tradedPair, side, qty, px }) => ({
          symbol: tradedPair.sym,
          orderId: id,
          side: side.toUpperCase(),
          type: 'LIMIT',
          status: 'NEW',
          origQty: units(qty),
          price: units(px),
        })),
      ),
  ],
  ['GET /sapi/v1/capital/deposit/hisrec', (request) => capital(request, 'deposit')],
  ['GET /sapi/v1/capital/withdraw/history', (request) => capital(request, 'withdrawal')],
  ['GET /sapi/v1/asset/transfer', transfers],
  ['GET /sapi/v1/asset/dribblet', () => json({ total: 0, userAssetDribblets: [] })],
  ['GET /sapi/v1/asset/assetDividend', () => json({ total: 0, rows: [] })],
  [
    'GET /sapi/v1/sub-account/transfer/subUserHistory',
    () => createBinanceError('This endpoint is only for sub-accounts.', -12022),
  ],
  ['GET /sapi/v1/simple-earn/flexible/position', (request) => earn(request, false)],
  ['GET /sapi/v1/simple-earn/locked/position', (request) => earn(request, true)],
  ['POST /api/v3/order', order],
  [
    'DELETE /api/v3/order',
    (request) => ofOrder(request.account.cancel(Number(request.params.get('orderId'))), request),
  ],
  ['POST /sapi/v1/simple-earn/flexible/redeem', redeem],
  ['POST /sapi/v1/simple-earn/locked/redeem', redeem],
]);

export const binancePrivateApi: PrivateApi = (request) => {
  const { signer, call } = request;
  if (signer === 'wrong secret') return createBinanceError('Signature for this request is not valid.', -1022);
  if (signer === 'stranger' || (signer === 'read' && !call.startsWith('GET '))) return NOT_PERMITTED;
  return CALLS.get(call)?.(request) ?? { status: 404, type: 'text/html', body: '<html><body>Not Found</body></html>' };
};
