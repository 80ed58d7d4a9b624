/**
 * Checks the structure of a diary that comes from outside. Only the fields that would break calculations or pages are
 * checked: fields may be missing, as in older versions, and unknown fields of newer versions are allowed.
 */
import { ASSET_FIELDS, CATEGORY_FIELDS, PRICE_FIELDS, UNIT_FIELDS } from '../../diary/document/operation-fields';
import type { Diary } from '../../diary/types';
import { isCalendarDay } from '../../foundation/time/days';
import { isRecord } from '../../foundation/type-guards';

type Shape = (value: unknown) => boolean;
type Fields = Readonly<Record<string, Shape>>;

const LAST_MOMENT = 8.64e15;

const text: Shape = (value) => typeof value === 'string';
const amount: Shape = Number.isFinite;
const moment: Shape = (value) => typeof value === 'number' && Math.abs(value) <= LAST_MOMENT;
const day: Shape = (value) => isCalendarDay(value) && value >= '1900';

/** Allows null, because JSON has null in place of NaN and Infinity. */
const orMissing =
  (isValid: Shape): Shape =>
  (value) =>
    value == null || isValid(value);
const listOf =
  (isValid: Shape): Shape =>
  (value) =>
    Array.isArray(value) && value.every(isValid);
const byName =
  (isValid: Shape): Shape =>
  (value) =>
    isRecord(value) && Object.values(value).every(orMissing(isValid));

const recordsByName =
  (isValid: Shape): Shape =>
  (value) =>
    isRecord(value) && Object.values(value).every(isValid);

function record(requiredFields: Fields, ...optionalFields: Fields[]): Shape {
  const fields = [
    ...Object.entries(requiredFields),
    ...optionalFields.flatMap(Object.entries).map(([key, isValid]): [string, Shape] => [key, orMissing(isValid)]),
  ];
  return (value) => isRecord(value) && fields.every(([key, isValid]) => isValid(value[key]));
}

/** Several fields with the same validator. `keys` are separated by spaces. */
const all = (isValid: Shape, keys: string): Fields => Object.fromEntries(keys.split(' ').map((key) => [key, isValid]));

const amounts = byName(amount);
const holding = record({}, all(amount, 'q p'));
const ohlc = record({}, all(amount, 'o h l c'));

const asset = record({ id: text }, all(text, 'ticker name sym cat kind source tv cur tvType logo ex'), {
  entry: record({}, { avg: amount, d: day, t: moment }),
  apiPx: record({}, { p: amount }),
});

const category = record(
  { name: text },
  { plan: amount, partsHist: listOf(record({}, { d: day, ref: amounts, parts: listOf(record({}, { asset: text })) })) },
);

const closedDay = record(
  { d: day },
  all(amount, 'usd pnl rub btc fx fxBuy btcPx'),
  all(amounts, 'cats fxs fxb fxAway'),
  {
    src: text,
    ohlc,
    awaits: listOf(text),
    assets: recordsByName(holding),
  },
);

const operation = record(
  { d: day, type: text },
  all(text, ['id time note ex cur stake', ...ASSET_FIELDS, ...CATEGORY_FIELDS].join(' ')),
  all(amount, 'qty price cost fee fundPrice rub rubRate rubFee toQty value times stablePrice'),
  all(amounts, [...PRICE_FIELDS, ...UNIT_FIELDS].join(' ')),
  { t: moment },
);

const terms = { ...all(amount, 'qty apr term every'), payout: text };
const stake = record({ asset: text, start: day }, terms, all(text, 'id note ex'), all(moment, 'createdAt endedAt'), {
  ended: day,
  rates: listOf(record({ d: day }, terms)),
  vers: listOf(record({ d: day }, terms)),
  log: listOf(record({ d: day, ch: listOf(Array.isArray) }, { t: moment })),
});

/** The day may be any date: no calculation loops over the days from here, so a mistyped year does no harm. */
const inflowCorrection = record({ d: isCalendarDay }, all(text, 'id note'), { v: amount });

/** The fields that are shown or calculated with, of an alert and of an entry in the alert history. */
const alert = record(
  {},
  all(text, 'id type asset ticker sym title name body time'),
  all(amount, 'value asSet units'),
  all(moment, 't setAt'),
);

/** A quote that isn't an object is valid here, because it is removed when the diary opens. */
const quote: Shape = (value) => !isRecord(value) || value['alt'] === undefined || listOf(text)(value['alt']);

const diary = record(
  { days: listOf(closedDay), assets: listOf(asset) },
  all(moment, 'createdAt updatedAt lastBackup'),
  {
    schema: amount,
    pfId: text,
    ops: listOf(operation),
    categories: listOf(category),
    stakes: listOf(stake),
    alerts: listOf(alert),
    alertLog: listOf(alert),
    subPlans: byName(amounts),
    catAlias: byName(text),
    formerCats: listOf(
      record({ name: text, heir: text, d: day, t: moment, assets: listOf(text), manual: listOf(text) }),
    ),
    settings: record(
      {},
      all(text, 'portfolioName lang skin theme displayCur tz'),
      all(amount, 'pollSec fxManual uiScale'),
      {
        quotes: listOf(quote),
        heard: recordsByName(recordsByName(record({ rate: amount }, all(amount, 'buy market at')))),
        ratesBefore: recordsByName(recordsByName(record({ rate: amount }, { away: amount }))),
      },
    ),
    baseline: record({ d: day }, { q: amounts, flow: amount, alloc: byName(record({}, { a: amounts })) }),
    live: record({}, all(amounts, 'prices fxs'), all(amount, 'fx btcPx'), {
      d: day,
      ohlc,
      ended: byName(amounts),
      offered: byName(record(all(amounts, 'sell buy'))),
    }),
    importInfo: record({}, all(day, 'from to'), { files: listOf(text), days: amount }),
    inflowEdits: record({}, { items: amounts, extra: listOf(inflowCorrection) }),
    sum: record({ members: listOf(text) }),
    api: record(
      { ex: text },
      all(text, 'hint acct chain addr err'),
      all(moment, 'created since from last lastOk errAt unread'),
    ),
  },
);

export function isValidDiary(value: unknown): value is Diary {
  return diary(value);
}
