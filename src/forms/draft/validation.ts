/** Checks a draft and finds the first problem that prevents saving. */
import type { OperationType } from '../../diary/types';
import { isBuiltinStablecoinOption } from './built-in-stablecoins';
import {
  isPositiveAmount,
  type AmountField,
  findAsset,
  type OperationDraft,
  type OperationContext,
  hasOnlyMinorEdits,
  isNonNegativeAmount,
  isInvalidNumber,
} from './operation-draft';
import { validateOperationDay, validateOperationTime } from './operation-time';
import { getFiatDepositCurrency } from './fiat-deposit';
import { getPaymentAssetDollarPrice, isPaidWithPortfolioAsset } from './payment';
import { type Shortage, findShortageOfUnitsOrMoney } from './shortage';

export interface ValidationProblem {
  /** The error message as a Russian phrase. It is undefined if units or money are missing, which `short` describes. */
  text?: string;
  /** The name of the form field that is marked as invalid. Undefined if units or money are missing. */
  field?: string;
  short?: Shortage;
}

type DraftCheck = (draft: OperationDraft, context: OperationContext) => ValidationProblem | false | null | undefined;

const NO_PRICE = 'Нет котировки для этого актива';

/** Creates a check for a number field. The field can be empty, but its text must be a number. */
function createReadableCheck(field: AmountField, text: string): DraftCheck {
  return (draft) => isInvalidNumber(draft[field]) && { text, field };
}

function createPositiveCheck(field: AmountField, text: string): DraftCheck {
  return (draft) => !isPositiveAmount(draft[field]) && { text, field };
}

const checkAsset: DraftCheck = ({ asset }, context) =>
  !isBuiltinStablecoinOption(asset) && !findAsset(context, asset) && { text: 'Выберите актив', field: 'asset' };
const checkQuantity = createPositiveCheck('qty', 'Укажите количество');
const checkFee = createReadableCheck('fee', 'Укажите комиссию');
const checkPrice = createReadableCheck('price', 'Укажите цену');
const checkSum = createReadableCheck('sum', 'Укажите сумму');
const checkValue: DraftCheck = (draft) =>
  !isNonNegativeAmount(draft.value) && { text: 'Укажите значение', field: 'value' };

const TRADE_CHECKS: DraftCheck[] = [
  // Unreadable numbers are checked before missing ones, because they leave the field that is calculated from them
  // empty.
  checkAsset,
  checkPrice,
  checkSum,
  checkQuantity,
  createPositiveCheck('price', 'Укажите цену'),
  checkFee,
  (draft, context) =>
    isPaidWithPortfolioAsset(draft) && !getPaymentAssetDollarPrice(context, draft) && { text: NO_PRICE, field: 'pay' },
];

const FIAT_DEPOSIT_CHECKS: DraftCheck[] = [
  ({ rub, cur }) =>
    !isPositiveAmount(rub) && { text: cur === 'RUB' ? 'Укажите сумму в рублях' : 'Укажите сумму', field: 'rub' },
  createReadableCheck('rubFee', 'Укажите комиссию'),
  ({ rub, rubFee }) =>
    isPositiveAmount(rubFee) &&
    isPositiveAmount(rub) &&
    rubFee >= rub && { text: 'Комиссия не может быть больше суммы', field: 'rubFee' },
  createReadableCheck('qty', 'Укажите количество'),
  createPositiveCheck('rubRate', 'Укажите курс или сколько получено'),
];

const checkDeposit: DraftCheck = (draft, context) =>
  getFiatDepositCurrency(draft) ? findFirstProblem(FIAT_DEPOSIT_CHECKS, draft, context) : null;

const transfer: DraftCheck[] = [
  checkAsset,
  checkQuantity,
  ({ asset, toAsset }, context) =>
    (toAsset === asset || (!isBuiltinStablecoinOption(toAsset) && !findAsset(context, toAsset))) && {
      text: 'Выберите другой актив для зачисления',
      field: 'toAsset',
    },
  createReadableCheck('toQty', 'Укажите количество'),
  createPositiveCheck('toQty', NO_PRICE),
];

const realloc: DraftCheck[] = [
  ({ fromCat, toCat }) =>
    (!fromCat || !toCat || fromCat === toCat) && { text: 'Выберите две разные категории', field: 'toCat' },
  // A stored reallocation may have units of an asset without a price.
  (draft) =>
    !(draft.asset && draft.value == null) &&
    !isPositiveAmount(draft.value) && { text: 'Укажите сумму', field: 'value' },
];

const CHECKS: Record<OperationType, readonly DraftCheck[]> = {
  buy: TRADE_CHECKS,
  sell: TRADE_CHECKS,
  transfer,
  deposit: [checkAsset, checkDeposit, checkQuantity, checkPrice],
  withdraw: [checkAsset, checkQuantity, checkPrice],
  income: [checkAsset, checkQuantity, checkPrice],
  loss: [checkAsset, checkQuantity, checkPrice],
  adjust: [checkAsset, checkValue],
  valuation: [({ cat }) => !cat && { text: 'Выберите категорию', field: 'cat' }, checkValue],
  realloc,
  compose: [],
  note: [({ note }) => !note?.trim() && { text: 'Введите текст заметки', field: 'note' }],
};

function findFirstProblem(
  checks: readonly DraftCheck[],
  draft: OperationDraft,
  context: OperationContext,
): ValidationProblem | null {
  for (const check of checks) {
    const problem = check(draft, context);
    if (problem) return problem;
  }
  return null;
}

const checkDay: DraftCheck = ({ d }, { now }) => {
  const text = validateOperationDay(d, now);
  return text !== null && { text, field: 'd' };
};

const checkTime: DraftCheck = (draft, { now }) => {
  const text = validateOperationTime(draft, now);
  return text !== null && { text, field: 'time' };
};

export function isPurchaseConsumedByFee({ type, feeIn, fee, qty }: OperationDraft): boolean {
  return type === 'buy' && feeIn === 'asset' && isPositiveAmount(fee) && fee >= (qty ?? 0);
}

const checkFeeSize: DraftCheck = (draft) =>
  isPurchaseConsumedByFee(draft) && { text: 'Комиссия больше количества', field: 'fee' };

const checkShortage: DraftCheck = (draft, context) => {
  const short = context.mayOwe || hasOnlyMinorEdits(context, draft) ? null : findShortageOfUnitsOrMoney(context, draft);
  return short && { short };
};

export function validateDraft(draft: OperationDraft, context: OperationContext): ValidationProblem | null {
  return findFirstProblem([checkDay, ...CHECKS[draft.type], checkFeeSize, checkShortage, checkTime], draft, context);
}

/** Checks what doesn't depend on the asset: the date, the time and the fee. */
export function validatePurchaseDateTimeAndFee(
  draft: OperationDraft,
  context: OperationContext,
): ValidationProblem | null {
  return findFirstProblem([checkDay, checkTime, checkFeeSize], draft, context);
}
