/** Marks for the diary's operations on charts, and the setting that shows or hides them on all charts. */
import { saveDiaryLater } from '../../../app/save';
import { AFTER_ALL_DAYS } from '../../../diary/document/diary-index';
import { engine } from '../../../diary/engine';
import { requireComputedDiary } from '../../../diary/opening/open-diary';
import type { Operation, OperationType } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { getOpenDiarySettings } from '../../model/chart-settings';
import type { TradeMark, MarkSide } from '../../model/types';
import { toast } from '../../../foundation/ui/toasts';
import { $$, vibrate } from '../../../foundation/ui/elements';
import { formatUsd } from '../../../foundation/text/money';
import { formatQuantity } from '../../../foundation/text/numbers';

/**
 * The kind of mark for each type of operation, or null for none. A conversion ("transfer") has no single kind: it is a
 * sale on the chart of one asset and a purchase on that of the other. The portfolio's chart doesn't mark it.
 */
const MARK_SIDES_BY_OPERATION: Record<OperationType, MarkSide | null> = {
  buy: 'buy',
  sell: 'sell',
  deposit: 'in',
  withdraw: 'out',
  transfer: null,
  realloc: null,
  income: null,
  loss: null,
  valuation: null,
  compose: null,
  adjust: null,
  note: null,
};

type MarkWithoutTime = Omit<TradeMark, 't' | 'd' | 'op'>;

function getOperations(): readonly Operation[] {
  return engine.get()?.ops ?? [];
}

function createMarks(marksOf: (op: Operation) => MarkWithoutTime[]): TradeMark[] {
  const marks = getOperations().flatMap((op) => {
    const own = marksOf(op);
    const t = own.length > 0 ? engine.opMoment(op) : null;
    return t === null ? [] : own.map((mark) => Object.assign(mark, { t, d: op.d, op: op.id }));
  });
  return marks.toSorted((a, b) => a.t - b.t);
}

function getTicker(id = ''): string {
  return engine.asset(id)?.ticker || id;
}

function formatUnits(qty: number | undefined, id: string | undefined): string {
  return `${formatQuantity(qty ?? 0)} ${getTicker(id)}`;
}

/**
 * Formats an operation as text, such as "Покупка 0,5 BTC". `dollars` is a price or an amount in dollars that is written
 * after it, unless it is 0.
 */
function formatOperation(op: Operation, dollars = 0): string {
  return `${T(engine.OP_TYPES[op.type])} ${formatUnits(op.qty, op.asset)}${dollars > 0 ? ` · ${formatUsd(dollars)}` : ''}`;
}

/**
 * Returns the trades, deposits and withdrawals of some assets as marks. `hasPrices`: the chart is in dollars, so that a
 * trade's price can be marked on it.
 */
export function createTradeMarks(assetIds: readonly string[], hasPrices: boolean): TradeMark[] {
  const isOurs = (id: string | undefined): id is string => id !== undefined && assetIds.includes(id);
  return createMarks((op) => {
    const { d, asset, toAsset, prices } = op;
    // Like the candles, the mark has the price of today's shares. The text has the price that was paid before a split.
    const getMarkPrice = (id: string, p = 0): number | null =>
      hasPrices && p > 0 ? requireComputedDiary().index.splits.adjustPrice(id, { d, p }, AFTER_ALL_DAYS) : null;
    const side = MARK_SIDES_BY_OPERATION[op.type];
    if (side && isOurs(asset)) {
      const price = side === 'buy' || side === 'sell' ? op.price : undefined;
      return [{ side, price: getMarkPrice(asset, price), text: formatOperation(op, price) }];
    }
    if (op.type !== 'transfer') return [];
    const marks: MarkWithoutTime[] = [];
    if (isOurs(asset))
      marks.push({
        side: 'sell',
        price: getMarkPrice(asset, prices?.[asset]),
        text: `${formatOperation(op)} → ${getTicker(toAsset)}`,
      });
    if (isOurs(toAsset)) {
      const text = `${T('Конвертация')} ${getTicker(asset)} → ${formatUnits(op.toQty ?? op.qty, toAsset)}`;
      marks.push({ side: 'buy', price: getMarkPrice(toAsset, prices?.[toAsset]), text });
    }
    return marks;
  });
}

/**
 * The mark of an operation on the portfolio's chart. Its text is created only when the user points at the mark, because
 * there can be thousands.
 */
class PortfolioTradeMark implements MarkWithoutTime {
  constructor(
    readonly side: MarkSide,
    private readonly operation: Operation,
  ) {}

  get text(): string {
    const { qty, price, asset } = this.operation;
    const unitWorth = engine.unitWorth(price, engine.isStable(engine.asset(asset ?? '')), () => 0);
    return formatOperation(this.operation, (qty ?? 0) * unitWorth);
  }
}

export function createPortfolioMarks(): TradeMark[] {
  return createMarks((op) => {
    const side = MARK_SIDES_BY_OPERATION[op.type];
    return side ? [new PortfolioTradeMark(side, op)] : [];
  });
}

export function hasPortfolioTradeMarks(): boolean {
  return getOperations().some(({ type }) => MARK_SIDES_BY_OPERATION[type]);
}

export function hasOperationsWithAssets(assetIds: readonly string[]): boolean {
  return getOperations().some(({ asset, toAsset }) => assetIds.some((id) => id === asset || id === toAsset));
}

/** Whether the user's trades, deposits and withdrawals are shown on charts. */
export function areTradeMarksShown(): boolean {
  return getOpenDiarySettings().chartTrades !== false;
}

/**
 * Changes the setting that shows or hides the user's trades on all charts, and returns the new state. The caller must
 * update its chart itself. `button` is an additional button to update.
 */
export function toggleTradeMarks(button?: HTMLElement): boolean {
  const on = !areTradeMarksShown();
  getOpenDiarySettings().chartTrades = on;
  saveDiaryLater();
  vibrate();
  for (const each of [button, ...$$('[data-pmarks], [data-amarks]')]) each?.setAttribute('aria-pressed', String(on));
  toast(on ? T('Мои сделки показаны на графиках') : T('Мои сделки скрыты'), undefined, 1800);
  return on;
}
