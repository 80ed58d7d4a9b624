import { getDayOfMoment } from './clock';
import { getToday } from './days';
import { i18n, T } from '../i18n';
import { LOCALE_BY_LANGUAGE } from '../text/languages';

export type DateStyle = 'short' | 'num' | 'numfull' | 'month' | 'since' | 'long';

const FORMAT_OPTIONS: Record<DateStyle, Intl.DateTimeFormatOptions> = {
  short: { day: 'numeric', month: 'short' },
  num: { day: '2-digit', month: '2-digit', year: '2-digit' },
  numfull: { day: '2-digit', month: '2-digit', year: 'numeric' },
  month: { month: 'long', year: 'numeric' },
  since: { month: 'long', year: 'numeric' },
  long: { day: 'numeric', month: 'long', year: 'numeric' },
};

const formats = new Map<string, Intl.DateTimeFormat>();

function formatWithIntl(day: string, style: DateStyle): string {
  const key = `${i18n.lang} ${style}`;
  const format =
    formats.get(key) ??
    new Intl.DateTimeFormat(LOCALE_BY_LANGUAGE[i18n.lang], { ...FORMAT_OPTIONS[style], timeZone: 'UTC' });
  formats.set(key, format);
  return format.format(Date.parse(day));
}

function formatChinese(day: string, style: DateStyle): string {
  const [year, month, date] = day.split('-');
  switch (style) {
    case 'short':
      return `${Number(month)}月${Number(date)}日`;
    case 'num':
      return `${year?.slice(2)}/${month}/${date}`;
    case 'numfull':
      return `${year}/${month}/${date}`;
    case 'month':
    case 'since':
      return `${year}年${Number(month)}月`;
    default:
      return `${year}年${Number(month)}月${Number(date)}日`;
  }
}

function formatWithNames(day: string, style: DateStyle): string {
  const [year = '', month = '', date = ''] = day.split('-');
  const english = i18n.lang === 'en';
  const name = (kind: 'MONTHS' | 'MONTHS_SHORT' | 'MONTHS_NOM'): string => i18n.names(kind)[Number(month) - 1] ?? month;
  switch (style) {
    case 'short':
      return english ? `${name('MONTHS_SHORT')} ${Number(date)}` : `${Number(date)} ${name('MONTHS_SHORT')}`;
    case 'num':
      return english ? `${month}/${date}/${year.slice(2)}` : `${date}.${month}.${year.slice(2)}`;
    case 'numfull':
      return english ? `${month}/${date}/${year}` : `${date}.${month}.${year}`;
    case 'month':
      return `${name('MONTHS_NOM')} ${year}`;
    case 'since':
      return `${name('MONTHS')} ${year}`;
    default:
      return english ? `${name('MONTHS')} ${Number(date)}, ${year}` : `${Number(date)} ${name('MONTHS')} ${year}`;
  }
}

/**
 * Formats a day in the current language. Returns an empty text if there is no day. The style "since" gives the form
 * that Russian needs after a preposition: «с февраля 2024».
 */
export function formatDate(day: string | null | undefined, style: DateStyle = 'long'): string {
  if (!day) return '';
  if (i18n.lang === 'zh') return formatChinese(day, style);
  // In Kyrgyz, `Intl` would write 10 December 2026 as 2026-10-12.
  const isMisread = i18n.lang === 'ky' && style === 'numfull';
  if (i18n.LAZY.includes(i18n.lang) && i18n.intlLang() && !isMisread) {
    try {
      return formatWithIntl(day, style);
    } catch {
      // If `Intl` can't format the date, the names from the app's own tables are used below.
    }
  }
  return formatWithNames(day, style);
}

/**
 * Formats a day briefly. The year is added if it isn't the current one. In English the month keeps its name, because
 * many readers would take 12/10/2026 for a day in October.
 */
export function formatDateWithYearUnlessCurrent(day: string): string {
  const year = day.slice(0, 4);
  if (year === getToday().slice(0, 4)) return formatDate(day, 'short');
  return i18n.lang === 'en' ? `${formatDate(day, 'short')}, ${year}` : formatDate(day, 'numfull');
}

/** Returns how long ago a moment was, in words. After about a day, returns the date. A future moment counts as now. */
export function formatRelativeTime(ms: number): string {
  const seconds = Math.max(0, Math.round((Date.now() - ms) / 1000));
  if (seconds < 5) return T('только что');
  if (seconds < 60) return T('{n} сек назад', { n: seconds });
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return T('{n} мин назад', { n: minutes });
  const hours = Math.round(minutes / 60);
  if (hours < 24) return T('{n} ч назад', { n: hours });
  return formatDate(getDayOfMoment(ms), 'short');
}
