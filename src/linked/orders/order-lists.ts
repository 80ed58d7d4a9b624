/**
 * Fetches the orders that the exchange hasn't executed yet, and the coins in Earn and staking. Both are read from the
 * account that is linked to the open portfolio.
 */
import { T } from '../../foundation/i18n';
import { num } from '../../foundation/text/numbers';
import { isoAt } from '../../foundation/time/clock';
import { fmtDate } from '../../foundation/time/date-text';
import { recordOrEmpty } from '../../foundation/type-guards';
import { fetchFromBinance as getBinance } from '../binance/binance-client';
import {
  toCoinCode,
  parseNumberOrZero,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { SignedFetch } from '../connection/types';
import { SAVINGS_BALANCE_PATH } from '../okx/account';
import { fetchFromOkx as getOkx } from '../okx/okx-client';
import { createSignedFetch } from '../vault/call';
import { requireExchangeConnectionAndKey, type TradeRequest } from './trade';

/**
 * An order with the texts that the exchange has returned. `inst` is the symbol of the pair, `side` is "buy" or "sell",
 * and `px` is the price, which is empty for a market order.
 */
export type OpenOrder = Record<'inst' | 'id' | 'side' | 'qty' | 'px', string>;

export interface EarnPosition {
  title: string;
  ccy: string;
  amt: number;
  /** Whether the coins can be redeemed to the spot account now, with the request `req`. */
  can: boolean;
  note: string;
  req: Extract<TradeRequest, { kind: 'redeem' }>;
}

function createOpenOrder(inst: unknown, id: unknown, side: unknown, qty: unknown, px: unknown): OpenOrder {
  return {
    inst: getFirstNonEmptyText(inst),
    id: getFirstNonEmptyText(id),
    side: getFirstNonEmptyText(side).toLowerCase(),
    qty: getFirstNonEmptyText(qty),
    px: parseNonNegativeNumberOrZero(px) ? getFirstNonEmptyText(px) : '',
  };
}

/**
 * Fetches the open spot orders of the exchange account that is linked to the open portfolio, from OKX at most 100.
 * Throws an error if this device has no key for the account.
 */
export async function openOrders(): Promise<OpenOrder[]> {
  const { key } = requireExchangeConnectionAndKey();
  const signedFetch = createSignedFetch(key.id);
  if (key.ex === 'okx') {
    const rows = await getOkx(signedFetch, '/api/v5/trade/orders-pending?instType=SPOT&limit=100');
    return rows.map(({ instId, ordId, side, sz, px }) => createOpenOrder(instId, ordId, side, sz, px));
  }
  const rows =
    key.ex === 'binance' ? parseResponseRowsOrEmpty(await getBinance(signedFetch, '/api/v3/openOrders')) : [];
  return rows.map(({ symbol, orderId, side, origQty, price }) =>
    createOpenOrder(symbol, orderId, side, origQty, price),
  );
}

function parseSavings({ ccy, amt, rate }: ResponseRow): EarnPosition[] {
  const note = getFirstNonEmptyText(rate) && T('ставка {r}%', { r: num(parseNumberOrZero(rate) * 100, 2) });
  const req = { kind: 'redeem', ccy: toCoinCode(ccy), amt: getFirstNonEmptyText(amt) } as const;
  return [{ title: 'Simple Earn', ccy: req.ccy, amt: parseNonNegativeNumberOrZero(amt), can: true, note, req }];
}

function parseStaking({ investData, ordId, protocol, state, earlyRedeem, ccy }: ResponseRow): EarnPosition[] {
  const [invested = {}] = parseResponseRowsOrEmpty(investData);
  const can = getFirstNonEmptyText(state) === '1' && earlyRedeem !== false;
  const closed = can ? '' : T('досрочный вывод закрыт');
  const position = {
    title: getFirstNonEmptyText(protocol, T('Стейкинг')),
    ccy: getFirstNonEmptyText(invested['ccy'], ccy),
    amt: parseNonNegativeNumberOrZero(invested['amt']),
    can,
  };
  const req = { kind: 'redeem', ordId: getFirstNonEmptyText(ordId) } as const;
  return req.ordId ? [{ ...position, note: getFirstNonEmptyText(state) === '2' ? T('выводится') : closed, req }] : [];
}

function parseFlexible({ asset, totalAmount, productId, canRedeem }: ResponseRow): EarnPosition[] {
  const req = { kind: 'redeem', productId: getFirstNonEmptyText(productId), all: true } as const;
  const position = {
    title: 'Simple Earn Flexible',
    ccy: toCoinCode(asset),
    amt: parseNonNegativeNumberOrZero(totalAmount),
    note: '',
    req,
  };
  return req.productId ? [{ ...position, can: canRedeem !== false }] : [];
}

function parseLocked({
  asset,
  amount,
  positionId,
  canRedeem,
  canRedeemEarly,
  redeemDate,
}: ResponseRow): EarnPosition[] {
  const req = { kind: 'redeem', positionId: getFirstNonEmptyText(positionId) } as const;
  const note = parseNonNegativeNumberOrZero(redeemDate)
    ? T('до {d}', { d: fmtDate(isoAt(parseNonNegativeNumberOrZero(redeemDate)), 'short') })
    : '';
  const position = {
    title: 'Simple Earn Locked',
    ccy: toCoinCode(asset),
    amt: parseNonNegativeNumberOrZero(amount),
    note,
    req,
  };
  return req.positionId ? [{ ...position, can: canRedeem === true || canRedeemEarly === true }] : [];
}

function fetchPositions(ex: string, signedFetch: SignedFetch): Promise<EarnPosition[]>[] {
  const ofOkx = async (path: string, read: typeof parseSavings) => (await getOkx(signedFetch, path)).flatMap(read);
  const ofBinance = async (name: string, read: typeof parseSavings) =>
    parseResponseRowsOrEmpty(
      recordOrEmpty(await getBinance(signedFetch, `/sapi/v1/simple-earn/${name}/position`, 'size=100'))['rows'],
    ).flatMap(read);
  if (ex === 'okx')
    return [
      ofOkx(SAVINGS_BALANCE_PATH, parseSavings),
      ofOkx('/api/v5/finance/staking-defi/orders-active', parseStaking),
    ];
  return ex === 'binance' ? [ofBinance('flexible', parseFlexible), ofBinance('locked', parseLocked)] : [];
}

/**
 * Fetches the coins that the linked exchange account holds in Earn and staking. If one of these products can't be read,
 * only the coins in the others are returned. Throws if none can be read.
 */
export async function earnList(): Promise<EarnPosition[]> {
  const { key } = requireExchangeConnectionAndKey();
  const read = await Promise.allSettled(fetchPositions(key.ex, createSignedFetch(key.id)));
  const [first] = read;
  if (first?.status === 'rejected' && read.every(({ status }) => status === 'rejected')) throw first.reason;
  return read.flatMap((one) => (one.status === 'fulfilled' ? one.value : [])).filter(({ amt }) => amt > 0);
}
