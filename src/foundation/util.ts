/** The module `util`: functions for texts, numbers and days. Their code is in the files imported here. */
import { base64ToBytes, bytesToBase64, utf8Decode, utf8Encode } from './bytes';
import { fmtTime, isoAt, tz, tzOffset, zd } from './time/clock';
import { fmtDate, relTime } from './time/date-text';
import {
  addDays,
  dayEndMs,
  dayStartMs,
  diffDays,
  excelSerialToIso,
  firstOfMonth,
  isoDate,
  isoToExcelSerial,
  lastOfMonth,
  monthKey,
  parseIso,
  dayNow,
} from './time/days';
import { clamp, deepCopy, pad, getErrorMessage, round, signClass, uid } from './helpers';
import { i18n } from './i18n';
import { byTime, sum } from './lists';
import { esc } from './text/markup';
import { compact, CUR, curDec, curFirst, curSmall, curSym, cyrillic, formatMoney, formatUsd } from './text/money';
import { fmtPrice, fmtPriceShort, fmtQty, fmtQtyShort, latin, MINUS, num, pct, priceDec, qtyDec } from './text/numbers';
import { parseNum } from './text/parse-number';
import { QZ } from './qz';
import { isRecord } from './type-guards';

export const util = {
  esc,
  uid,
  isRecord,
  reasonOf: getErrorMessage,
  deepCopy,
  round,
  clamp,
  sum,
  signClass,
  /** Sorts records by their time `t`. If several have the same time, only the last of them stays. */
  byTime,
  pad,
  lang: () => i18n.lang,
  /** Whether the current language writes numbers as 1,234.56. */
  latin,
  /** Whether the current language is written in Cyrillic. */
  cyrillic,
  isoDate,
  today: dayNow,
  /** Returns the midnight at which a day begins in the device's time zone, not in the zone that the user has chosen. */
  parseIso,
  addDays,
  diffDays,
  dayStartMs,
  dayEndMs,
  monthKey,
  firstOfMonth,
  lastOfMonth,
  excelSerialToIso,
  isoToExcelSerial,
  fmtDate,
  relTime,
  /** The time zone that the user has chosen; empty for the device's. */
  tz,
  tzOffset,
  /**
   * Returns a `Date` whose fields (`getHours`, `getDate` and so on) show the time in the chosen time zone. Its
   * `getTime` may be shifted and must not be used.
   */
  zd,
  /** The day of a moment in the chosen time zone. */
  isoAt,
  fmtTime,
  MINUS,
  /** Formats a number in the notation of the current language. */
  num,
  /** Formats a fraction as a percentage. */
  pct,
  parseNum,
  /** Returns with how many decimals a price is shown. Small prices get more. */
  priceDec,
  /** Returns with how many decimals a quantity is shown. Small quantities get more, and 0 gets none. */
  qtyDec,
  fmtPrice,
  fmtPriceShort,
  fmtQty,
  fmtQtyShort,
  /** The signs of currencies, by code. */
  CUR,
  /** The sign of a currency in the current language. */
  curSym,
  /** Whether a currency's sign stands before the amount. */
  curFirst,
  /** Whether a currency's unit has a low value, so that large amounts need no decimals. */
  curSmall,
  /** Returns with how many decimals an amount in a currency is shown. */
  curDec,
  money: formatMoney,
  usd: formatUsd,
  /** Formats a large amount in short form: 12,3K. */
  compact,
  utf8Encode,
  utf8Decode,
  bytesToBase64,
  base64ToBytes,
};

QZ.util = util;
