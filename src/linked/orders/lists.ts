/** The open portfolio's orders that wait, and its coins in Earn and staking. */
import { T } from '../../foundation/i18n';
import { num } from '../../foundation/text/numbers';
import { isoAt } from '../../foundation/time/clock';
import { fmtDate } from '../../foundation/time/date-text';
import { recordOr } from '../../foundation/untrusted';
import { get as getBinance } from '../binance/get';
import { codeOf, numberOf, positive, type Row, rowsOf, textOf } from '../link/fields';
import type { SignedFetch } from '../link/types';
import { SAVINGS } from '../okx/account';
import { get as getOkx } from '../okx/get';
import { askWith } from '../vault/call';
import { openAccount, type TradeRequest } from './trade';

/** All in the exchange's own words; `px` is empty for an order at the market. */
export type OpenOrder = Record<'inst' | 'id' | 'side' | 'qty' | 'px', string>;

export interface EarnPosition {
  title: string;
  ccy: string;
  amt: number;
  /** It can be taken out now, by `req`. */
  can: boolean;
  note: string;
  req: Extract<TradeRequest, { kind: 'redeem' }>;
}

function order(inst: unknown, id: unknown, side: unknown, qty: unknown, px: unknown): OpenOrder {
  return {
    inst: textOf(inst),
    id: textOf(id),
    side: textOf(side).toLowerCase(),
    qty: textOf(qty),
    px: positive(px) ? textOf(px) : '',
  };
}

export async function openOrders(): Promise<OpenOrder[]> {
  const { key } = openAccount();
  const ask = askWith(key.id);
  if (key.ex === 'okx') {
    const rows = await getOkx(ask, '/api/v5/trade/orders-pending?instType=SPOT&limit=100');
    return rows.map(({ instId, ordId, side, sz, px }) => order(instId, ordId, side, sz, px));
  }
  const rows = key.ex === 'binance' ? rowsOf(await getBinance(ask, '/api/v3/openOrders')) : [];
  return rows.map(({ symbol, orderId, side, origQty, price }) => order(symbol, orderId, side, origQty, price));
}

function savings({ ccy, amt, rate }: Row): EarnPosition[] {
  const note = textOf(rate) && T('ставка {r}%', { r: num(numberOf(rate) * 100, 2) });
  const req = { kind: 'redeem', ccy: codeOf(ccy), amt: textOf(amt) } as const;
  return [{ title: 'Simple Earn', ccy: req.ccy, amt: positive(amt), can: true, note, req }];
}

function staking({ investData, ordId, protocol, state, earlyRedeem, ccy }: Row): EarnPosition[] {
  const [invested = {}] = rowsOf(investData);
  const can = textOf(state) === '1' && earlyRedeem !== false;
  const closed = can ? '' : T('досрочный вывод закрыт');
  const position = {
    title: textOf(protocol, T('Стейкинг')),
    ccy: textOf(invested['ccy'], ccy),
    amt: positive(invested['amt']),
    can,
  };
  const req = { kind: 'redeem', ordId: textOf(ordId) } as const;
  return req.ordId ? [{ ...position, note: textOf(state) === '2' ? T('выводится') : closed, req }] : [];
}

function flexible({ asset, totalAmount, productId, canRedeem }: Row): EarnPosition[] {
  const req = { kind: 'redeem', productId: textOf(productId), all: true } as const;
  const position = { title: 'Simple Earn Flexible', ccy: codeOf(asset), amt: positive(totalAmount), note: '', req };
  return req.productId ? [{ ...position, can: canRedeem !== false }] : [];
}

function locked({ asset, amount, positionId, canRedeem, canRedeemEarly, redeemDate }: Row): EarnPosition[] {
  const req = { kind: 'redeem', positionId: textOf(positionId) } as const;
  const note = positive(redeemDate) ? T('до {d}', { d: fmtDate(isoAt(positive(redeemDate)), 'short') }) : '';
  const position = { title: 'Simple Earn Locked', ccy: codeOf(asset), amt: positive(amount), note, req };
  return req.positionId ? [{ ...position, can: canRedeem === true || canRedeemEarly === true }] : [];
}

function products(ex: string, ask: SignedFetch): Promise<EarnPosition[]>[] {
  const ofOkx = async (path: string, read: typeof savings) => (await getOkx(ask, path)).flatMap(read);
  const ofBinance = async (name: string, read: typeof savings) =>
    rowsOf(recordOr(await getBinance(ask, `/sapi/v1/simple-earn/${name}/position`, 'size=100'))['rows']).flatMap(read);
  if (ex === 'okx') return [ofOkx(SAVINGS, savings), ofOkx('/api/v5/finance/staking-defi/orders-active', staking)];
  return ex === 'binance' ? [ofBinance('flexible', flexible), ofBinance('locked', locked)] : [];
}

/** A product that can't be read shows nothing; when none can, that is a failure and not an empty list. */
export async function earnList(): Promise<EarnPosition[]> {
  const { key } = openAccount();
  const read = await Promise.allSettled(products(key.ex, askWith(key.id)));
  const [first] = read;
  if (first?.status === 'rejected' && read.every(({ status }) => status === 'rejected')) throw first.reason;
  return read.flatMap((one) => (one.status === 'fulfilled' ? one.value : [])).filter(({ amt }) => amt > 0);
}
