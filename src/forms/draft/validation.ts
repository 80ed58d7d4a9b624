/** Checks a draft and finds the first problem that prevents saving. */
import type { OperationType } from '../../diary/types';
import { isBuiltin } from './built-in';
import {
  isPositiveAmount,
  type AmountKey,
  findAsset,
  type OperationDraft,
  type OperationContext,
  hasOnlyMinorEdits,
  isNonNegativeAmount,
  isUnreadableAmount,
} from './draft';
import { validateDay, validateTime } from './moment';
import { fiatOf } from './fiat-deposit';
import { fundPx, isPaidFromPortfolio } from './payment';
import { type Shortage, shortage } from './shortage';

export interface ValidationProblem {
  /** A Russian phrase; undefined for a shortage. */
  text?: string;
  /** The name of the field with the problem. */
  field?: string;
  short?: Shortage;
}

type Check = (draft: OperationDraft, context: OperationContext) => ValidationProblem | false | null | undefined;

const NO_PRICE = 'Нет котировки для этого актива';

/** The field may be empty, but its text has to be a number. */
function readable(field: AmountKey, text: string): Check {
  return (draft) => isUnreadableAmount(draft[field]) && { text, field };
}

function positive(field: AmountKey, text: string): Check {
  return (draft) => !isPositiveAmount(draft[field]) && { text, field };
}

const known: Check = ({ asset }, context) =>
  !isBuiltin(asset) && !findAsset(context, asset) && { text: 'Выберите актив', field: 'asset' };
const quantity = positive('qty', 'Укажите количество');
const fee = readable('fee', 'Укажите комиссию');
const price = readable('price', 'Укажите цену');
const sum = readable('sum', 'Укажите сумму');
const value: Check = (draft) => !isNonNegativeAmount(draft.value) && { text: 'Укажите значение', field: 'value' };

const trade: Check[] = [
  // Unreadable numbers are checked before missing ones, because they leave the field that is calculated from them
  // empty.
  known,
  price,
  sum,
  quantity,
  positive('price', 'Укажите цену'),
  fee,
  (draft, context) => isPaidFromPortfolio(draft) && !fundPx(context, draft) && { text: NO_PRICE, field: 'pay' },
];

const nationalDeposit: Check[] = [
  ({ rub, cur }) =>
    !isPositiveAmount(rub) && { text: cur === 'RUB' ? 'Укажите сумму в рублях' : 'Укажите сумму', field: 'rub' },
  readable('rubFee', 'Укажите комиссию'),
  ({ rub, rubFee }) =>
    isPositiveAmount(rubFee) &&
    isPositiveAmount(rub) &&
    rubFee >= rub && { text: 'Комиссия не может быть больше суммы', field: 'rubFee' },
  readable('qty', 'Укажите количество'),
  positive('rubRate', 'Укажите курс или сколько получено'),
];

const deposit: Check = (draft, context) => (fiatOf(draft) ? first(nationalDeposit, draft, context) : null);

const transfer: Check[] = [
  known,
  quantity,
  ({ asset, toAsset }, context) =>
    (toAsset === asset || (!isBuiltin(toAsset) && !findAsset(context, toAsset))) && {
      text: 'Выберите другой актив для зачисления',
      field: 'toAsset',
    },
  readable('toQty', 'Укажите количество'),
  positive('toQty', NO_PRICE),
];

const realloc: Check[] = [
  ({ fromCat, toCat }) =>
    (!fromCat || !toCat || fromCat === toCat) && { text: 'Выберите две разные категории', field: 'toCat' },
  // A stored reallocation may have units of an asset without a price.
  (draft) =>
    !(draft.asset && draft.value == null) &&
    !isPositiveAmount(draft.value) && { text: 'Укажите сумму', field: 'value' },
];

const CHECKS: Record<OperationType, readonly Check[]> = {
  buy: trade,
  sell: trade,
  transfer,
  deposit: [known, deposit, quantity, price],
  withdraw: [known, quantity, price],
  income: [known, quantity, price],
  loss: [known, quantity, price],
  adjust: [known, value],
  valuation: [({ cat }) => !cat && { text: 'Выберите категорию', field: 'cat' }, value],
  realloc,
  compose: [],
  note: [({ note }) => !note?.trim() && { text: 'Введите текст заметки', field: 'note' }],
};

function first(checks: readonly Check[], draft: OperationDraft, context: OperationContext): ValidationProblem | null {
  for (const check of checks) {
    const problem = check(draft, context);
    if (problem) return problem;
  }
  return null;
}

const onItsDay: Check = ({ d }, { now }) => {
  const text = validateDay(d, now);
  return text !== null && { text, field: 'd' };
};

const onTime: Check = (draft, { now }) => {
  const text = validateTime(draft, now);
  return text !== null && { text, field: 'time' };
};

/** Whether the fee takes all purchased units. */
export function isConsumedByFee({ type, feeIn, fee, qty }: OperationDraft): boolean {
  return type === 'buy' && feeIn === 'asset' && isPositiveAmount(fee) && fee >= (qty ?? 0);
}

const onFee: Check = (draft) => isConsumedByFee(draft) && { text: 'Комиссия больше количества', field: 'fee' };

const covered: Check = (draft, context) => {
  const short = context.mayOwe || hasOnlyMinorEdits(context, draft) ? null : shortage(context, draft);
  return short && { short };
};

export function validateDraft(draft: OperationDraft, context: OperationContext): ValidationProblem | null {
  return first([onItsDay, ...CHECKS[draft.type], onFee, covered, onTime], draft, context);
}

/** Checks what doesn't depend on the asset: the date, the time and the fee. */
export function validateFirstPurchase(draft: OperationDraft, context: OperationContext): ValidationProblem | null {
  return first([onItsDay, onTime, onFee], draft, context);
}
