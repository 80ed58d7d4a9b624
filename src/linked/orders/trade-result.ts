/** What became of an order, a cancel or a redemption: taken, refused, or nobody knows. */
import { T } from '../../foundation/i18n';
import { isRecord } from '../../foundation/untrusted';
import { bnErr, saysNo } from '../binance/get';
import { LinkError } from '../link/errors';
import { rowsOf, textOf } from '../link/fields';
import { okxErr } from '../okx/get';

export type TradeResult = { ok: true; id: string; declined?: undefined } | { ok?: undefined; declined: true };

/** With these the exchanges say that they don't know either. */
const UNDECIDED = new Set([
  ...[-1000, -1001, -1006, -1007].map((code) => `binance${code}`),
  ...[50004, 50026, 51149].map((code) => `okx${code}`),
]);
const TIMED_OUT = 408;

/** The request may have been carried out, so it is never sent again. */
export function unknownOutcome(): LinkError {
  return new LinkError(
    T('Биржа не ответила: запрос мог быть выполнен. Проверьте заявки и баланс, прежде чем повторять.'),
    'unknown',
  );
}

function ofOkx(answer: Record<string, unknown>, status: number): string | LinkError {
  const [order = {}] = rowsOf(answer['data']);
  const code = textOf(answer['code']);
  if (textOf(order['sCode'], '0') !== '0')
    return okxErr({ code: order['sCode'], msg: textOf(order['sMsg'], answer['msg']) }, status);
  if (code === '0') return textOf(order['ordId'], order['clOrdId']);
  return code || status >= 400 ? okxErr(answer, status) : unknownOutcome();
}

function ofBinance(answer: Record<string, unknown>, status: number): string | LinkError {
  // A redemption that wasn't made is told with status 200.
  if (saysNo(answer, status) || answer['success'] === false) return bnErr(answer, status);
  return textOf(answer['orderId'], answer['redeemId']);
}

export function tradeAnswer(ex: string, status: number, answer: unknown): TradeResult {
  if (status >= 500 || status === TIMED_OUT || !isRecord(answer)) throw unknownOutcome();
  const id = (ex === 'okx' ? ofOkx : ofBinance)(answer, status);
  if (id instanceof LinkError) throw UNDECIDED.has(id.code) ? unknownOutcome() : id;
  return { ok: true, id };
}
