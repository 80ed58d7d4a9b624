/** Fetches the open orders of an OKX account and its coins in Earn and staking, and reads OKX's responses to orders. */
import { T } from '../../foundation/i18n';
import { formatNumber } from '../../foundation/text/numbers';
import { createUnknownOutcomeError, type ExchangeAccountError } from '../connection/errors';
import {
  toCoinCode,
  parseNumberOrZero,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { EarnPosition, OpenOrder, SignedFetch } from '../connection/types';
import { SAVINGS_BALANCE_PATH } from './account';
import { fetchFromOkx, createOkxError } from './okx-client';

/** Fetches the open spot orders, at most 100. */
export async function fetchOkxOpenOrders(signedFetch: SignedFetch): Promise<Record<keyof OpenOrder, unknown>[]> {
  const rows = await fetchFromOkx(signedFetch, '/api/v5/trade/orders-pending?instType=SPOT&limit=100');
  return rows.map(({ instId, ordId, side, sz, px }) => ({ inst: instId, id: ordId, side, qty: sz, px }));
}

function parseSavings({ ccy, amt, rate }: ResponseRow): EarnPosition[] {
  const note = getFirstNonEmptyText(rate) && T('ставка {r}%', { r: formatNumber(parseNumberOrZero(rate) * 100, 2) });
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

export function fetchOkxEarnPositions(signedFetch: SignedFetch): Promise<EarnPosition[]>[] {
  const fetchList = async (path: string, parse: typeof parseSavings): Promise<EarnPosition[]> =>
    (await fetchFromOkx(signedFetch, path)).flatMap(parse);
  return [
    fetchList(SAVINGS_BALANCE_PATH, parseSavings),
    fetchList('/api/v5/finance/staking-defi/orders-active', parseStaking),
  ];
}

export function parseOkxTradeResponse(response: ResponseRow, status: number): string | ExchangeAccountError {
  const [order = {}] = parseResponseRowsOrEmpty(response['data']);
  const code = getFirstNonEmptyText(response['code']);
  if (getFirstNonEmptyText(order['sCode'], '0') !== '0')
    return createOkxError({ code: order['sCode'], msg: getFirstNonEmptyText(order['sMsg'], response['msg']) }, status);
  if (code === '0') return getFirstNonEmptyText(order['ordId'], order['clOrdId']);
  return code || status >= 400 ? createOkxError(response, status) : createUnknownOutcomeError();
}
