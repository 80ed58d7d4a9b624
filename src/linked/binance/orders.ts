/** Fetches the open orders of a Binance account and its coins in Earn, and reads Binance's responses to orders. */
import { T } from '../../foundation/i18n';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ExchangeAccountError } from '../connection/errors';
import {
  toCoinCode,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { EarnPosition, OpenOrder, SignedFetch } from '../connection/types';
import { createBinanceAccountError, fetchFromBinance, isBinanceErrorResponse } from './binance-client';

export async function fetchBinanceOpenOrders(signedFetch: SignedFetch): Promise<Record<keyof OpenOrder, unknown>[]> {
  const rows = parseResponseRowsOrEmpty(await fetchFromBinance(signedFetch, '/api/v3/openOrders'));
  return rows.map(({ symbol, orderId, side, origQty, price }) => ({
    inst: symbol,
    id: orderId,
    side,
    qty: origQty,
    px: price,
  }));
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
    ? T('до {d}', { d: formatDate(getDayOfMoment(parseNonNegativeNumberOrZero(redeemDate)), 'short') })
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

export function fetchBinanceEarnPositions(signedFetch: SignedFetch): Promise<EarnPosition[]>[] {
  const fetchList = async (name: string, parse: typeof parseFlexible): Promise<EarnPosition[]> =>
    parseResponseRowsOrEmpty(
      recordOrEmpty(await fetchFromBinance(signedFetch, `/sapi/v1/simple-earn/${name}/position`, 'size=100'))['rows'],
    ).flatMap(parse);
  return [fetchList('flexible', parseFlexible), fetchList('locked', parseLocked)];
}

export function parseBinanceTradeResponse(response: ResponseRow, status: number): string | ExchangeAccountError {
  // Binance reports a failed redemption with status 200.
  if (isBinanceErrorResponse(response, status) || response['success'] === false)
    return createBinanceAccountError(response, status);
  return getFirstNonEmptyText(response['orderId'], response['redeemId']);
}
