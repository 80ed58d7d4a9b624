/** Words and numbers: the helpers that every module uses. The work is in the files named here. */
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
import { clamp, deepCopy, pad, errorMessage, round, signClass, uid } from './helpers';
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
  reasonOf: errorMessage,
  deepCopy,
  round,
  clamp,
  sum,
  signClass,
  byTime,
  pad,
  lang: () => i18n.lang,
  latin,
  cyrillic,
  isoDate,
  today: dayNow,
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
  tz,
  tzOffset,
  zd,
  isoAt,
  fmtTime,
  MINUS,
  num,
  pct,
  parseNum,
  priceDec,
  qtyDec,
  fmtPrice,
  fmtPriceShort,
  fmtQty,
  fmtQtyShort,
  CUR,
  curSym,
  curFirst,
  curSmall,
  curDec,
  money: formatMoney,
  usd: formatUsd,
  compact,
  utf8Encode,
  utf8Decode,
  bytesToBase64,
  base64ToBytes,
};

QZ.util = util;
