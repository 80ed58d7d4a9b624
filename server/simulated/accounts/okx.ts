/**
 * Simulates OKX's private API. As in the original, all values are texts, lists begin with the newest row, and most
 * errors have status 200.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { pair } from '../coins';
import { type ServiceAnswer, json, number } from '../service';
import {
  type Timestamped,
  type AccountTrade,
  getFeeCoin,
  type BalanceChange,
  type OrderRefusal,
  type TransferStatus,
} from './account';
import type { Signer } from './demo-keys';
import { type PrivateApi, type SignedRequest, txId, units } from './private-api';

type Said = readonly [code: string, msg: string];

const SITE = 'www.okx.com';
const PAGE = 100;
/** This coin is in the funding account. The others are in the trading account. */
const FUNDING = 'USDC';
const NO_SUCH_KEY: Said = ['50119', "API key doesn't exist"];
const UNSIGNED: Partial<Record<Signer, Said>> = {
  stranger: NO_SUCH_KEY,
  'wrong secret': ['50113', 'Invalid Sign'],
  'wrong passphrase': ['50105', 'Request header OK-ACCESS-PASSPHRASE incorrect.'],
};
const PERM: Partial<Record<Signer, string>> = {
  read: 'read_only',
  trade: 'read_only,trade',
  withdraw: 'read_only,withdraw,trade',
};
const REFUSED: Readonly<Record<OrderRefusal, Said>> = {
  pair: ['51001', "Instrument ID doesn't exist."],
  lot: ['51121', 'Order quantity must be a multiple of the lot size.'],
  small: ['51020', 'Your order should meet or exceed the minimum order amount.'],
  funds: ['51008', 'Order failed. Insufficient balance in account.'],
  gone: ['51400', 'Cancellation failed as the order has been filled, canceled or does not exist.'],
};

const text = (value: number): string => units(value).replace(/\.?0+$/, '');
const answer = (data: readonly unknown[]): ServiceAnswer => json({ code: '0', msg: '', data });
const refusal = ([code, msg]: Said, status = 200): ServiceAnswer => json({ code, msg, data: [] }, status);

/**
 * Returns a page of rows, newest first. "after" requests older rows than a given one; "before" and "begin" exclude rows
 * that are too old.
 */
function page<Row extends { ts: number }>(
  rows: readonly Row[],
  { params, now }: SignedRequest,
  days = Infinity,
): Row[] {
  const [after = Infinity, before = 0, begin = 0, limit = PAGE] = ['after', 'before', 'begin', 'limit'].map((name) =>
    number(params.get(name)),
  );
  const kept = rows.filter(({ ts }) => ts < after && ts > before && ts >= Math.max(begin, now - days * DAY));
  return kept.toReversed().slice(0, Math.min(PAGE, limit));
}

function fill(deal: Timestamped<AccountTrade>) {
  const { pair: tradedPair, side, qty, px, fee, order, ts } = deal;
  const numbers = { tradeId: String(ts).slice(2), billId: String(ts), ordId: String(order), ts: String(ts) };
  return {
    instType: 'SPOT',
    instId: tradedPair.sym,
    side,
    fillSz: text(qty),
    fillPx: text(px),
    fee: `-${text(fee)}`,
    feeCcy: getFeeCoin(deal),
    ...numbers,
  };
}

function conversion({ pair: tradedPair, side, qty, px, ts }: Timestamped<AccountTrade>) {
  const sizes = { fillPx: text(px), fillBaseSz: text(qty), fillQuoteSz: text(qty * px) };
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

const STATES: Readonly<Record<TransferStatus, string>> = { waits: '0', credited: '1', done: '2', refused: '-1' };

function move(of: Timestamped<BalanceChange>, { account, now }: SignedRequest) {
  const { kind, code, qty, fee, ts } = of;
  const own = kind === 'deposit' ? { depId: String(ts) } : { wdId: String(ts), fee: text(fee), feeCcy: code };
  return { ccy: code, amt: text(qty), txId: txId(ts), state: STATES[account.stage(of, now)], ts: String(ts), ...own };
}

function balances({ account, now }: SignedRequest, isFundingAccount: boolean) {
  const held = [...account.spot].flatMap(([ccy, qty]): [string, number][] => {
    const fundingShare = ccy === FUNDING ? 1 : (account.fundingShares.get(ccy) ?? 0);
    const there = qty * (isFundingAccount ? fundingShare : 1 - fundingShare);
    return there > 1e-9 ? [[ccy, there]] : [];
  });
  return held.map(([ccy, qty]) => {
    const shared = { ccy, availBal: text(account.free(ccy)), frozenBal: text(account.locked(ccy)) };
    if (isFundingAccount) return { ...shared, bal: text(qty) };
    return {
      ...shared,
      eq: text(qty),
      cashBal: text(qty),
      eqUsd: text(qty * account.usd(ccy, now)),
      openAvgPx: '',
      accAvgPx: '',
    };
  });
}

function read(request: SignedRequest, path: string): readonly unknown[] | undefined {
  const { account, signer, now } = request;
  const deals = (kind: AccountTrade['kind'], days?: number) =>
    page(
      account.deals.filter((one) => one.kind === kind),
      request,
      days,
    );
  const moves = (kind: BalanceChange['kind']) =>
    page(
      account.moves.filter((one) => one.kind === kind),
      request,
    ).map((one) => move(one, request));
  switch (path) {
    case 'account/config':
      return [{ uid: '44705892343619584', acctLv: '1', perm: PERM[signer], ip: '', label: 'demo' }];
    case 'account/balance':
      return [{ uTime: String(now), details: balances(request, false) }];
    case 'asset/balances':
      return balances(request, true);
    case 'trade/fills':
      return deals('fill', 3).map(fill);
    case 'trade/fills-history':
      return deals('fill', 90).map(fill);
    case 'asset/convert/history':
      return deals('convert').map(conversion);
    case 'asset/deposit-history':
      return moves('deposit');
    case 'asset/withdrawal-history':
      return moves('withdrawal');
    case 'asset/bills':
      return page(account.moves, request, 31).map(({ kind, code, qty, fee, ts }) => {
        const [type, change] = kind === 'deposit' ? ['1', qty] : ['2', -qty - fee];
        return { billId: String(ts), ccy: code, balChg: text(change), type, ts: String(ts) };
      });
    case 'trade/orders-pending':
      return page(account.orders, request).map(({ id, pair: tradedPair, side, qty, px }) => ({
        instId: tradedPair.sym,
        ordId: String(id),
        ordType: 'limit',
        state: 'live',
        side,
        sz: text(qty),
        px: text(px),
      }));
    case 'finance/savings/balance':
      return account.positions.flatMap(({ code, qty, term }) =>
        term ? [] : { ccy: code, amt: text(qty), rate: '0.0410', earnings: '0' },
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
              investData: [{ ccy: code, amt: text(qty) }],
            }
          : [],
      );
    default:
      return undefined;
  }
}

/** OKX reports the reason for a refused order in the order's own row. */
function ofOrder(result: number | OrderRefusal): ServiceAnswer {
  if (typeof result === 'number') return answer([{ ordId: String(result), clOrdId: '', sCode: '0', sMsg: '' }]);
  const [sCode, sMsg] = REFUSED[result];
  return json({ code: '1', msg: 'All operations failed', data: [{ ordId: '', clOrdId: '', sCode, sMsg }] });
}

function act({ account, params, now }: SignedRequest, path: string): ServiceAnswer | undefined {
  const ordId = params.get('ordId');
  const size = number(params.get('sz'));
  if (path === 'trade/cancel-order') return ofOrder(account.cancel(Number(ordId)));
  if (path === 'trade/order') {
    const side = params.get('side') === 'sell' ? 'sell' : 'buy';
    const amount = params.get('tgtCcy') === 'quote_ccy' ? { sum: size } : { qty: size };
    return ofOrder(
      account.place({ pair: pair('okx', params.get('instId')), side, ...amount, limit: number(params.get('px')) }, now),
    );
  }
  if (path !== 'finance/savings/purchase-redempt' && path !== 'finance/staking-defi/redeem') return undefined;
  const position = account.positions.find(({ id, code, term }) => (term ? id === ordId : code === params.get('ccy')));
  if (account.redeem(position, number(params.get('amt')))) return refusal(['51723', 'Redemption is not available.']);
  return answer([ordId ? { ordId } : { ccy: position?.code, amt: params.get('amt'), side: 'redempt' }]);
}

export const okxPrivateApi: PrivateApi = (request) => {
  const { signer, host = SITE, call } = request;
  const signatureError = host === SITE ? UNSIGNED[signer] : NO_SUCH_KEY;
  if (signatureError) return refusal(signatureError, 401);
  const [method, path = ''] = call.split(' /api/v5/');
  if (method === 'POST' && signer === 'read')
    return refusal(['50120', "This API key doesn't have permission to use this function."], 401);
  const rows = method === 'GET' ? read(request, path) : undefined;
  return (
    (rows && answer(rows)) ?? (method === 'POST' ? act(request, path) : undefined) ?? refusal(['404', 'Not Found'], 404)
  );
};
