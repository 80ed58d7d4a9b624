/**
 * Checks the structure of a diary that comes from outside. Only the fields that would break calculations or pages are
 * checked: fields may be missing, as in older versions, and unknown fields of newer versions are allowed.
 */
import { ASSET_FIELDS, CATEGORY_FIELDS, PRICE_FIELDS, UNIT_FIELDS } from '../../diary/document/operation-fields';
import type { Diary } from '../../diary/types';
import { isCalendarDay } from '../../foundation/time/days';
import { isRecord } from '../../foundation/type-guards';

type Validator = (value: unknown) => boolean;
type FieldValidators = Readonly<Record<string, Validator>>;

const LAST_MOMENT = 8.64e15;

const text: Validator = (value) => typeof value === 'string';
const amount: Validator = Number.isFinite;
const moment: Validator = (value) => typeof value === 'number' && Math.abs(value) <= LAST_MOMENT;
const day: Validator = (value) => isCalendarDay(value) && value >= '1900';

/**
 * Returns a validator that accepts a missing value and null, and checks any other value with `isValid`. JSON contains
 * null in place of NaN and Infinity.
 */
const allowMissing =
  (isValid: Validator): Validator =>
  (value) =>
    value == null || isValid(value);
const listOf =
  (isValid: Validator): Validator =>
  (value) =>
    Array.isArray(value) && value.every(isValid);
const recordOfOptional =
  (isValid: Validator): Validator =>
  (value) =>
    isRecord(value) && Object.values(value).every(allowMissing(isValid));

const recordOf =
  (isValid: Validator): Validator =>
  (value) =>
    isRecord(value) && Object.values(value).every(isValid);

function objectWith(requiredFields: FieldValidators, ...optionalFields: FieldValidators[]): Validator {
  const fields = [
    ...Object.entries(requiredFields),
    ...optionalFields
      .flatMap(Object.entries)
      .map(([key, isValid]): [string, Validator] => [key, allowMissing(isValid)]),
  ];
  return (value) => isRecord(value) && fields.every(([key, isValid]) => isValid(value[key]));
}

/**
 * Creates the validators of several fields that have the same type. `keys` are the fields' names, separated by spaces.
 */
const createFields = (isValid: Validator, keys: string): FieldValidators =>
  Object.fromEntries(keys.split(' ').map((key) => [key, isValid]));

const amounts = recordOfOptional(amount);
const holding = objectWith({}, createFields(amount, 'q p'));
const ohlc = objectWith({}, createFields(amount, 'o h l c'));

const asset = objectWith({ id: text }, createFields(text, 'ticker name sym cat kind source tv cur tvType logo ex'), {
  entry: objectWith({}, { avg: amount, d: day, t: moment }),
  apiPx: objectWith({}, { p: amount }),
});

const category = objectWith(
  { name: text },
  {
    plan: amount,
    partsHist: listOf(objectWith({}, { d: day, ref: amounts, parts: listOf(objectWith({}, { asset: text })) })),
  },
);

const closedDay = objectWith(
  { d: day },
  createFields(amount, 'usd pnl rub btc fx fxBuy btcPx'),
  createFields(amounts, 'cats fxs fxb fxAway'),
  {
    src: text,
    ohlc,
    awaits: listOf(text),
    assets: recordOf(holding),
  },
);

const operation = objectWith(
  { d: day, type: text },
  createFields(text, ['id time note ex cur stake', ...ASSET_FIELDS, ...CATEGORY_FIELDS].join(' ')),
  createFields(amount, 'qty price cost fee fundPrice rub rubRate rubFee toQty value times stablePrice'),
  createFields(amounts, [...PRICE_FIELDS, ...UNIT_FIELDS].join(' ')),
  { t: moment },
);

const terms = { ...createFields(amount, 'qty apr term every'), payout: text };
const stake = objectWith(
  { asset: text, start: day },
  terms,
  createFields(text, 'id note ex'),
  createFields(moment, 'createdAt endedAt'),
  {
    ended: day,
    rates: listOf(objectWith({ d: day }, terms)),
    vers: listOf(objectWith({ d: day }, terms)),
    log: listOf(objectWith({ d: day, ch: listOf(Array.isArray) }, { t: moment })),
  },
);

/**
 * Validates a correction that the user made to the amount of money brought in. Its day may be any date: no calculation
 * loops over all days from this date on, so a mistyped year does no harm.
 */
const inflowCorrection = objectWith({ d: isCalendarDay }, createFields(text, 'id note'), { v: amount });

/**
 * Validates an alert or an entry of the alert history. Only the fields that the app shows or uses in calculations are
 * checked.
 */
const alert = objectWith(
  {},
  createFields(text, 'id type asset ticker sym title name body time'),
  createFields(amount, 'value asSet units'),
  createFields(moment, 't setAt'),
);

/**
 * Validates an entry of the user's list of quotes. An entry that isn't an object is valid here, because it is removed
 * when the diary opens.
 */
const quote: Validator = (value) => !isRecord(value) || value['alt'] === undefined || listOf(text)(value['alt']);

const diary = objectWith(
  { days: listOf(closedDay), assets: listOf(asset) },
  createFields(moment, 'createdAt updatedAt lastBackup'),
  {
    schema: amount,
    pfId: text,
    ops: listOf(operation),
    categories: listOf(category),
    stakes: listOf(stake),
    alerts: listOf(alert),
    alertLog: listOf(alert),
    subPlans: recordOfOptional(amounts),
    catAlias: recordOfOptional(text),
    formerCats: listOf(
      objectWith({ name: text, heir: text, d: day, t: moment, assets: listOf(text), manual: listOf(text) }),
    ),
    settings: objectWith(
      {},
      createFields(text, 'portfolioName lang skin theme displayCur tz'),
      createFields(amount, 'pollSec fxManual uiScale'),
      {
        quotes: listOf(quote),
        heard: recordOf(recordOf(objectWith({ rate: amount }, createFields(amount, 'buy market at')))),
        ratesBefore: recordOf(recordOf(objectWith({ rate: amount }, { away: amount }))),
      },
    ),
    baseline: objectWith(
      { d: day },
      { q: amounts, flow: amount, alloc: recordOfOptional(objectWith({}, { a: amounts })) },
    ),
    live: objectWith({}, createFields(amounts, 'prices fxs'), createFields(amount, 'fx btcPx'), {
      d: day,
      ohlc,
      ended: recordOfOptional(amounts),
      offered: recordOfOptional(objectWith(createFields(amounts, 'sell buy'))),
    }),
    importInfo: objectWith({}, createFields(day, 'from to'), { files: listOf(text), days: amount }),
    inflowEdits: objectWith({}, { items: amounts, extra: listOf(inflowCorrection) }),
    sum: objectWith({ members: listOf(text) }),
    api: objectWith(
      { ex: text },
      createFields(text, 'hint acct chain addr err'),
      createFields(moment, 'created since from last lastOk errAt unread'),
      { hints: listOf(text) },
    ),
  },
);

export function isValidDiary(value: unknown): value is Diary {
  return diary(value);
}
