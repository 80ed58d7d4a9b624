/**
 * Simulates Binance's private API. As in the original, trades are listed by pair, deposits and withdrawals by period,
 * and the time of a withdrawal is a text.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { findPairOnExchange } from '../coins';
import { createBinanceError } from '../exchanges/binance';
import { type ServiceResponse, createJsonResponse, parseQueryNumber } from '../service';
import { type SpotAccount, getFeeCoin, type BalanceChange, type OrderRefusal, type TransferStatus } from './account';
import { type PrivateApi, type SignedRequest, createTransactionId, formatWithEightDecimals } from './private-api';

const ORDER_ERRORS: Readonly<Record<OrderRefusal, readonly [msg: string, code: number]>> = {
  pair: ['Invalid symbol.', -1121],
  lot: ['Filter failure: LOT_SIZE', -1013],
  small: ['Filter failure: NOTIONAL', -1013],
  funds: ['Account has insufficient balance for requested action.', -2010],
  gone: ['Unknown order sent.', -2011],
};
const NOT_PERMITTED = createJsonResponse({ code: -2015, msg: 'Invalid API-key, IP, or permissions for action.' }, 401);
const TRANSFER_KINDS = new Map<unknown, BalanceChange['kind']>([
  ['MAIN_FUNDING', 'lent'],
  ['FUNDING_MAIN', 'returned'],
]);

const formatDate = (ts: number): string => new Date(ts).toISOString().slice(0, 19).replace('T', ' ');

/** The balances of an account. Coins in flexible Earn are listed with the prefix "LD". */
function listBalances(account: SpotAccount) {
  const spot = [...account.spot].filter(([, qty]) => qty > 1e-9);
  return [
    ...spot.map(([asset]) => ({
      asset,
      free: formatWithEightDecimals(account.getFreeAmount(asset)),
      locked: formatWithEightDecimals(account.getLockedAmount(asset)),
    })),
    ...account.positions.flatMap(({ code, qty, term }) =>
      term ? [] : { asset: `LD${code}`, free: formatWithEightDecimals(qty), locked: formatWithEightDecimals(0) },
    ),
  ];
}

function listTrades({ account, params }: SignedRequest): ServiceResponse {
  const tradedPair = findPairOnExchange('binance', params.get('symbol'));
  if (!tradedPair) return createBinanceError(...ORDER_ERRORS.pair);
  const [fromId, limit] = [
    parseQueryNumber(params.get('fromId')),
    Math.min(1000, parseQueryNumber(params.get('limit')) ?? 500),
  ];
  const all = account.trades.filter((deal) => deal.pair === tradedPair && deal.ts >= (fromId ?? 0));
  return createJsonResponse(
    (fromId === undefined ? all.slice(-limit) : all.slice(0, limit)).map((deal) => ({
      symbol: tradedPair.sym,
      id: deal.ts,
      orderId: deal.order,
      price: formatWithEightDecimals(deal.px),
      qty: formatWithEightDecimals(deal.qty),
      quoteQty: formatWithEightDecimals(deal.qty * deal.px),
      commission: formatWithEightDecimals(deal.fee),
      commissionAsset: getFeeCoin(deal),
      time: deal.ts,
      isBuyer: deal.side === 'buy',
    })),
  );
}

/** The balance changes of the requested period, newest first, or null if the period is longer than Binance allows. */
function listBalanceChanges({ account, params, now }: SignedRequest, kind: BalanceChange['kind'] | undefined) {
  const to = parseQueryNumber(params.get('endTime')) ?? now;
  const from = parseQueryNumber(params.get('startTime')) ?? to - 90 * DAY;
  if (to - from > 90 * DAY) return null;
  return account.balanceChanges
    .filter((change) => change.kind === kind && from <= change.ts && change.ts <= to)
    .toReversed();
}

const DEPOSIT_STATUS_CODES: Readonly<Record<TransferStatus, number>> = { waits: 0, credited: 6, done: 1, refused: 7 };
const WITHDRAWAL_STATUS_CODES: Readonly<Record<TransferStatus, number>> = {
  waits: 4,
  credited: 6,
  done: 6,
  refused: 5,
};

function listDepositsOrWithdrawals(request: SignedRequest, kind: 'deposit' | 'withdrawal'): ServiceResponse {
  const rows = listBalanceChanges(request, kind)?.map((change) => {
    const { code, qty, fee, ts } = change;
    const stage = request.account.getTransferStatus(change, request.now);
    const shared = { id: String(ts), coin: code, amount: String(qty), txId: createTransactionId(ts), walletType: 0 };
    if (kind === 'deposit') return { ...shared, status: DEPOSIT_STATUS_CODES[stage], insertTime: ts };
    return {
      ...shared,
      status: WITHDRAWAL_STATUS_CODES[stage],
      transactionFee: String(fee),
      applyTime: formatDate(ts),
      completeTime: formatDate(ts + 200_000),
    };
  });
  return rows ? createJsonResponse(rows) : createBinanceError('Time interval must be within 0-90 days', -4047);
}

/** Lists the transfers between the wallets of the account. As on Binance, `rows` is missing if the list is empty. */
function listInternalTransfers(request: SignedRequest): ServiceResponse {
  const { params } = request;
  const type = params.get('type');
  const size = parseQueryNumber(params.get('size')) ?? 10;
  const current = parseQueryNumber(params.get('current')) ?? 1;
  const all = listBalanceChanges(request, TRANSFER_KINDS.get(type)) ?? [];
  const rows = all.slice((current - 1) * size, current * size).map(({ code, qty, ts }) => ({
    asset: code,
    amount: String(qty),
    type,
    status: 'CONFIRMED',
    tranId: ts,
    timestamp: ts,
  }));
  return createJsonResponse({ total: all.length, ...(rows.length > 0 && { rows }) });
}

function listEarnPositions({ account, now }: SignedRequest, isLocked: boolean): ServiceResponse {
  const rows = account.positions
    .filter(({ term }) => Boolean(term) === isLocked)
    .map(({ id, code, qty, term }) =>
      term
        ? {
            positionId: Number(id),
            asset: code,
            amount: formatWithEightDecimals(qty),
            canRedeemEarly: term.early,
            redeemDate: String(Math.ceil(now / (30 * DAY)) * 30 * DAY),
          }
        : { productId: id, asset: code, totalAmount: formatWithEightDecimals(qty), canRedeem: true },
    );
  return createJsonResponse({ rows, total: rows.length });
}

function createOrderResponse(result: number | OrderRefusal, { params, now }: SignedRequest): ServiceResponse {
  return typeof result === 'number'
    ? createJsonResponse({ symbol: params.get('symbol'), orderId: result, transactTime: now })
    : createBinanceError(...ORDER_ERRORS[result]);
}

function placeOrder(request: SignedRequest): ServiceResponse {
  const { account, params, now } = request;
  const [qty, sum, limit] = ['quantity', 'quoteOrderQty', 'price'].map((name) => parseQueryNumber(params.get(name)));
  const side = params.get('side') === 'SELL' ? 'sell' : 'buy';
  return createOrderResponse(
    account.placeOrder({ pair: findPairOnExchange('binance', params.get('symbol')), side, qty, sum, limit }, now),
    request,
  );
}

function redeemPosition({ account, params, now }: SignedRequest): ServiceResponse {
  const position = account.positions.find(({ id }) => id === (params.get('productId') ?? params.get('positionId')));
  return account.redeem(position)
    ? createBinanceError('Redeem is not allowed.', -6007)
    : createJsonResponse({ redeemId: now, success: true });
}

const ENDPOINTS = new Map<string, PrivateApi>([
  [
    'GET /api/v3/account',
    ({ account }) =>
      createJsonResponse({
        uid: 354_937_868,
        accountType: 'SPOT',
        canTrade: true,
        canWithdraw: true,
        balances: listBalances(account),
      }),
  ],
  [
    'GET /sapi/v1/account/apiRestrictions',
    ({ signer }) =>
      createJsonResponse({
        ipRestrict: false,
        enableReading: true,
        enableSpotAndMarginTrading: signer !== 'read',
        enableWithdrawals: signer === 'withdraw',
      }),
  ],
  ['GET /api/v3/myTrades', listTrades],
  [
    'GET /api/v3/openOrders',
    ({ account }) =>
      createJsonResponse(
        account.orders.map(({ id, pair: tradedPair, side, qty, px }) => ({
          symbol: tradedPair.sym,
          orderId: id,
          side: side.toUpperCase(),
          type: 'LIMIT',
          status: 'NEW',
          origQty: formatWithEightDecimals(qty),
          price: formatWithEightDecimals(px),
        })),
      ),
  ],
  ['GET /sapi/v1/capital/deposit/hisrec', (request) => listDepositsOrWithdrawals(request, 'deposit')],
  ['GET /sapi/v1/capital/withdraw/history', (request) => listDepositsOrWithdrawals(request, 'withdrawal')],
  ['GET /sapi/v1/asset/transfer', listInternalTransfers],
  ['GET /sapi/v1/asset/dribblet', () => createJsonResponse({ total: 0, userAssetDribblets: [] })],
  ['GET /sapi/v1/asset/assetDividend', () => createJsonResponse({ total: 0, rows: [] })],
  [
    'GET /sapi/v1/sub-account/transfer/subUserHistory',
    () => createBinanceError('This endpoint is only for sub-accounts.', -12022),
  ],
  ['GET /sapi/v1/simple-earn/flexible/position', (request) => listEarnPositions(request, false)],
  ['GET /sapi/v1/simple-earn/locked/position', (request) => listEarnPositions(request, true)],
  ['POST /api/v3/order', placeOrder],
  [
    'DELETE /api/v3/order',
    (request) => createOrderResponse(request.account.cancelOrder(Number(request.params.get('orderId'))), request),
  ],
  ['POST /sapi/v1/simple-earn/flexible/redeem', redeemPosition],
  ['POST /sapi/v1/simple-earn/locked/redeem', redeemPosition],
]);

export const binancePrivateApi: PrivateApi = (request) => {
  const { signer, call } = request;
  if (signer === 'wrong secret') return createBinanceError('Signature for this request is not valid.', -1022);
  if (signer === 'stranger' || (signer === 'read' && !call.startsWith('GET '))) return NOT_PERMITTED;
  return (
    ENDPOINTS.get(call)?.(request) ?? { status: 404, type: 'text/html', body: '<html><body>Not Found</body></html>' }
  );
};
