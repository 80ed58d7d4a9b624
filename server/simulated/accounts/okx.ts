/**
 * Simulates OKX's private API. As in the original, numbers are sent as texts, lists begin with the newest row, and the
 * response to a refused order has the HTTP status 200.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { findPairOnExchange } from '../coins';
import { type ServiceResponse, createJsonResponse, parseQueryNumber } from '../service';
import {
  type Timestamped,
  type AccountTrade,
  getFeeCoin,
  type BalanceChange,
  type OrderRefusal,
  type TransferStatus,
} from './account';
import type { DemoKeyStatus } from './demo-keys';
import { type PrivateApi, type SignedRequest, createTransactionId, formatWithEightDecimals } from './private-api';

type ErrorText = readonly [code: string, msg: string];

const SITE = 'www.okx.com';
const PAGE = 100;
/**
 * All units of this coin are in the funding account. Other coins are in the trading account, except for the part in
 * `fundingShares`.
 */
const FUNDING_COIN = 'USDC';
const NO_SUCH_KEY: ErrorText = ['50119', "API key doesn't exist"];
const SIGNATURE_ERRORS: Partial<Record<DemoKeyStatus, ErrorText>> = {
  stranger: NO_SUCH_KEY,
  'wrong secret': ['50113', 'Invalid Sign'],
  'wrong passphrase': ['50105', 'Request header OK-ACCESS-PASSPHRASE incorrect.'],
};
const PERMISSIONS: Partial<Record<DemoKeyStatus, string>> = {
  read: 'read_only',
  trade: 'read_only,trade',
  withdraw: 'read_only,withdraw,trade',
};
const ORDER_ERRORS: Readonly<Record<OrderRefusal, ErrorText>> = {
  pair: ['51001', "Instrument ID doesn't exist."],
  lot: ['51121', 'Order quantity must be a multiple of the lot size.'],
  small: ['51020', 'Your order should meet or exceed the minimum order amount.'],
  funds: ['51008', 'Order failed. Insufficient balance in account.'],
  gone: ['51400', 'Cancellation failed as the order has been filled, canceled or does not exist.'],
};

const toNumberText = (value: number): string => formatWithEightDecimals(value).replace(/\.?0+$/, '');
const createResponse = (data: readonly unknown[]): ServiceResponse => createJsonResponse({ code: '0', msg: '', data });
const createErrorResponse = ([code, msg]: ErrorText, status = 200): ServiceResponse =>
  createJsonResponse({ code, msg, data: [] }, status);

/**
 * Returns a page of rows, newest first. "after" requests older rows than a given one; "before" and "begin" exclude rows
 * that are too old.
 */
function selectPage<Row extends { ts: number }>(
  rows: readonly Row[],
  { params, now }: SignedRequest,
  days = Infinity,
): Row[] {
  const [after = Infinity, before = 0, begin = 0, limit = PAGE] = ['after', 'before', 'begin', 'limit'].map((name) =>
    parseQueryNumber(params.get(name)),
  );
  const kept = rows.filter(({ ts }) => ts < after && ts > before && ts >= Math.max(begin, now - days * DAY));
  return kept.toReversed().slice(0, Math.min(PAGE, limit));
}

function toFillRow(deal: Timestamped<AccountTrade>) {
  const { pair: tradedPair, side, qty, px, fee, order, ts } = deal;
  const numbers = { tradeId: String(ts).slice(2), billId: String(ts), ordId: String(order), ts: String(ts) };
  return {
    instType: 'SPOT',
    instId: tradedPair.sym,
    side,
    fillSz: toNumberText(qty),
    fillPx: toNumberText(px),
    fee: `-${toNumberText(fee)}`,
    feeCcy: getFeeCoin(deal),
    ...numbers,
  };
}

function toConversionRow({ pair: tradedPair, side, qty, px, ts }: Timestamped<AccountTrade>) {
  const sizes = { fillPx: toNumberText(px), fillBaseSz: toNumberText(qty), fillQuoteSz: toNumberText(qty * px) };
  return {
    instId: tradedPair.sym,
    baseCcy: tradedPair.base,
    quoteCcy: tradedPair.quote,
    side,
    ...sizes,
    state: 'fullyFilled',
    tradeId: `trader${ts}`,
    ts: String(ts),
  };
}

const TRANSFER_STATUS_CODES: Readonly<Record<TransferStatus, string>> = {
  waits: '0',
  credited: '1',
  done: '2',
  refused: '-1',
};

function toTransferRow(of: Timestamped<BalanceChange>, { account, now }: SignedRequest) {
  const { kind, code, qty, fee, ts } = of;
  const own = kind === 'deposit' ? { depId: String(ts) } : { wdId: String(ts), fee: toNumberText(fee), feeCcy: code };
  return {
    ccy: code,
    amt: toNumberText(qty),
    txId: createTransactionId(ts),
    state: TRANSFER_STATUS_CODES[account.getTransferStatus(of, now)],
    ts: String(ts),
    ...own,
  };
}

function listBalances({ account, now }: SignedRequest, isFundingAccount: boolean) {
  const held = [...account.spot].flatMap(([ccy, qty]): [string, number][] => {
    const fundingShare = ccy === FUNDING_COIN ? 1 : (account.fundingShares.get(ccy) ?? 0);
    const there = qty * (isFundingAccount ? fundingShare : 1 - fundingShare);
    return there > 1e-9 ? [[ccy, there]] : [];
  });
  return held.map(([ccy, qty]) => {
    const shared = {
      ccy,
      availBal: toNumberText(account.getFreeAmount(ccy)),
      frozenBal: toNumberText(account.getLockedAmount(ccy)),
    };
    if (isFundingAccount) return { ...shared, bal: toNumberText(qty) };
    return {
      ...shared,
      eq: toNumberText(qty),
      cashBal: toNumberText(qty),
      eqUsd: toNumberText(qty * account.getPriceInDollars(ccy, now)),
      openAvgPx: '',
      accAvgPx: '',
    };
  });
}

function listRows(request: SignedRequest, path: string): readonly unknown[] | undefined {
  const { account, signer, now } = request;
  const deals = (kind: AccountTrade['kind'], days?: number) =>
    selectPage(
      account.trades.filter((one) => one.kind === kind),
      request,
      days,
    );
  const moves = (kind: BalanceChange['kind']) =>
    selectPage(
      account.balanceChanges.filter((one) => one.kind === kind),
      request,
    ).map((one) => toTransferRow(one, request));
  switch (path) {
    case 'account/config':
      return [{ uid: '44705892343619584', acctLv: '1', perm: PERMISSIONS[signer], ip: '', label: 'demo' }];
    case 'account/balance':
      return [{ uTime: String(now), details: listBalances(request, false) }];
    case 'asset/balances':
      return listBalances(request, true);
    case 'trade/fills':
      return deals('fill', 3).map(toFillRow);
    case 'trade/fills-history':
      return deals('fill', 90).map(toFillRow);
    case 'asset/convert/history':
      return deals('convert').map(toConversionRow);
    case 'asset/deposit-history':
      return moves('deposit');
    case 'asset/withdrawal-history':
      return moves('withdrawal');
    case 'asset/bills': {
      // OKX adds an entry when the balance changes, so a deposit in transit has none yet.
      const isEntered = (change: Timestamped<BalanceChange>): boolean =>
        change.kind !== 'deposit' || account.getTransferStatus(change, now) !== 'waits';
      return selectPage(account.balanceChanges.filter(isEntered), request, 31).map(({ kind, code, qty, fee, ts }) => {
        const [type, change] = kind === 'deposit' ? ['1', qty] : ['2', -qty - fee];
        return { billId: String(ts), ccy: code, balChg: toNumberText(change), type, ts: String(ts) };
      });
    }
    case 'trade/orders-pending':
      return selectPage(account.orders, request).map(({ id, pair: tradedPair, side, qty, px }) => ({
        instId: tradedPair.sym,
        ordId: String(id),
        ordType: 'limit',
        state: 'live',
        side,
        sz: toNumberText(qty),
        px: toNumberText(px),
      }));
    case 'finance/savings/balance':
      return account.positions.flatMap(({ code, qty, term }) =>
        term ? [] : { ccy: code, amt: toNumberText(qty), rate: '0.0410', earnings: '0' },
      );
    case 'finance/staking-defi/orders-active':
      return account.positions.flatMap(({ id, code, qty, term }) =>
        term
          ? {
              ordId: id,
              ccy: code,
              protocol: `${code} Staking`,
              state: '1',
              earlyRedeem: term.early,
              investData: [{ ccy: code, amt: toNumberText(qty) }],
            }
          : [],
      );
    default:
      return undefined;
  }
}

/**
 * Creates the response to a new order or to the cancellation of one. As on OKX, the reason for a refusal is in the
 * order's own row.
 */
function createOrderResponse(result: number | OrderRefusal): ServiceResponse {
  if (typeof result === 'number') return createResponse([{ ordId: String(result), clOrdId: '', sCode: '0', sMsg: '' }]);
  const [sCode, sMsg] = ORDER_ERRORS[result];
  return createJsonResponse({
    code: '1',
    msg: 'All operations failed',
    data: [{ ordId: '', clOrdId: '', sCode, sMsg }],
  });
}

function handlePostRequest({ account, params, now }: SignedRequest, path: string): ServiceResponse | undefined {
  const ordId = params.get('ordId');
  const size = parseQueryNumber(params.get('sz'));
  if (path === 'trade/cancel-order') return createOrderResponse(account.cancelOrder(Number(ordId)));
  if (path === 'trade/order') {
    const side = params.get('side') === 'sell' ? 'sell' : 'buy';
    const amount = params.get('tgtCcy') === 'quote_ccy' ? { sum: size } : { qty: size };
    return createOrderResponse(
      account.placeOrder(
        {
          pair: findPairOnExchange('okx', params.get('instId')),
          side,
          ...amount,
          limit: parseQueryNumber(params.get('px')),
        },
        now,
      ),
    );
  }
  if (path !== 'finance/savings/purchase-redempt' && path !== 'finance/staking-defi/redeem') return undefined;
  const position = account.positions.find(({ id, code, term }) => (term ? id === ordId : code === params.get('ccy')));
  if (account.redeem(position, parseQueryNumber(params.get('amt'))))
    return createErrorResponse(['51723', 'Redemption is not available.']);
  return createResponse([ordId ? { ordId } : { ccy: position?.code, amt: params.get('amt'), side: 'redempt' }]);
}

export const okxPrivateApi: PrivateApi = (request) => {
  const { signer, host = SITE, call } = request;
  const signatureError = host === SITE ? SIGNATURE_ERRORS[signer] : NO_SUCH_KEY;
  if (signatureError) return createErrorResponse(signatureError, 401);
  const [method, path = ''] = call.split(' /api/v5/');
  if (method === 'POST' && signer === 'read')
    return createErrorResponse(['50120', "This API key doesn't have permission to use this function."], 401);
  const rows = method === 'GET' ? listRows(request, path) : undefined;
  return (
    (rows && createResponse(rows)) ??
    (method === 'POST' ? handlePostRequest(request, path) : undefined) ??
    createErrorResponse(['404', 'Not Found'], 404)
  );
};
