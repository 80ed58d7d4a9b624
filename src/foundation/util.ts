/** The module `util`: functions for texts, numbers and days. Their code is in the files imported here. */
import { base64ToBytes, bytesToBase64, utf8Decode, utf8Encode } from './bytes';
import { formatTime, getDayOfMoment, getChosenTimeZone, getTimeZoneOffset, createZonedDate } from './time/clock';
import { formatDate, formatRelativeTime } from './time/date-text';
import {
  addDays,
  getEndOfDay,
  getStartOfDay,
  countDaysBetween,
  excelSerialToIso,
  firstOfMonth,
  formatIsoDay,
  isoToExcelSerial,
  lastOfMonth,
  getYearAndMonth,
  parseIsoDay,
  getToday,
} from './time/days';
import { clamp, deepCopy, padToTwoDigits, getErrorMessage, round, getSignClass, createUniqueId } from './helpers';
import { i18n } from './i18n';
import { sortAndDedupeByTime, sum } from './lists';
import { escapeHtml } from './text/markup';
import {
  formatCompactAmount,
  SIGNS_BY_CURRENCY,
  getCurrencyDecimals,
  isSignBeforeAmount,
  isLowValueCurrency,
  getCurrencySign,
  isCyrillicLanguage,
  formatMoney,
  formatUsd,
} from './text/money';
import {
  formatPrice,
  formatShortPrice,
  formatQuantity,
  formatShortQuantity,
  hasEnglishNumberFormat,
  MINUS,
  formatNumber,
  formatPercent,
  getPriceDecimals,
  getQuantityDecimals,
} from './text/numbers';
import { parseTypedNumber } from './text/parse-number';
import { QZ } from './qz';
import { isRecord } from './type-guards';

export const util = {
  esc: escapeHtml,
  uid: createUniqueId,
  isRecord,
  reasonOf: getErrorMessage,
  deepCopy,
  round,
  clamp,
  sum,
  signClass: getSignClass,
  /** Sorts records by their time `t`. If several have the same time, only the last of them stays. */
  byTime: sortAndDedupeByTime,
  pad: padToTwoDigits,
  lang: () => i18n.lang,
  /** Whether the current language writes numbers as 1,234.56. */
  latin: hasEnglishNumberFormat,
  /** Whether the current language is written in Cyrillic. */
  cyrillic: isCyrillicLanguage,
  isoDate: formatIsoDay,
  today: getToday,
  /** Returns the midnight at which a day begins in the device's time zone, not in the zone that the user has chosen. */
  parseIso: parseIsoDay,
  addDays,
  diffDays: countDaysBetween,
  dayStartMs: getStartOfDay,
  dayEndMs: getEndOfDay,
  monthKey: getYearAndMonth,
  firstOfMonth,
  lastOfMonth,
  excelSerialToIso,
  isoToExcelSerial,
  fmtDate: formatDate,
  relTime: formatRelativeTime,
  /** The time zone that the user has chosen; empty for the device's. */
  tz: getChosenTimeZone,
  tzOffset: getTimeZoneOffset,
  /**
   * Returns a `Date` whose fields (`getHours`, `getDate` and so on) show the time in the chosen time zone. Its
   * `getTime` may be shifted and must not be used.
   */
  zd: createZonedDate,
  /** The day of a moment in the chosen time zone. */
  isoAt: getDayOfMoment,
  fmtTime: formatTime,
  MINUS,
  /** Formats a number in the notation of the current language. */
  num: formatNumber,
  /** Formats a fraction as a percentage. */
  pct: formatPercent,
  parseNum: parseTypedNumber,
  /** Returns with how many decimals a price is shown. Small prices get more. */
  priceDec: getPriceDecimals,
  /** Returns with how many decimals a quantity is shown. Small quantities get more, and 0 gets none. */
  qtyDec: getQuantityDecimals,
  fmtPrice: formatPrice,
  fmtPriceShort: formatShortPrice,
  fmtQty: formatQuantity,
  fmtQtyShort: formatShortQuantity,
  /** The signs of currencies, by code. */
  CUR: SIGNS_BY_CURRENCY,
  /** The sign of a currency in the current language. */
  curSym: getCurrencySign,
  /** Whether a currency's sign stands before the amount. */
  curFirst: isSignBeforeAmount,
  /** Whether a currency's unit has a low value, so that large amounts need no decimals. */
  curSmall: isLowValueCurrency,
  /** Returns with how many decimals an amount in a currency is shown. */
  curDec: getCurrencyDecimals,
  money: formatMoney,
  usd: formatUsd,
  /** Formats a large amount in short form: 12,3K. */
  compact: formatCompactAmount,
  utf8Encode,
  utf8Decode,
  bytesToBase64,
  base64ToBytes,
};

QZ.util = util;
