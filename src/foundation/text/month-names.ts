/** Provides the names of months and weekdays in all languages of the app, from tables or from the browser. */
import { type LanguageCode, LOCALE_BY_LANGUAGE } from './languages';
import { capitalizeFirstLetter } from './letter-case';

export type CalendarNameKind = 'MONTHS' | 'MONTHS_SHORT' | 'MONTHS_AXIS' | 'MONTHS_NOM' | 'WEEKDAYS';
type Names = Record<string, readonly string[]>;

const list = (names: string): readonly string[] => names.split(', ');
const createNumberedNames = (mark: string): readonly string[] =>
  Array.from({ length: 12 }, (_, i) => `${i + 1}${mark}`);

function createNamesTable(rows: Record<string, readonly string[]>): Names {
  return Object.assign(Object.create(null) as Names, rows);
}

/**
 * The languages that need names in `FALLBACK_CALENDAR_NAMES`. Not among them are those with a row in `CALENDAR_NAMES`,
 * and those in which every browser can format dates.
 */
type FallbackLanguage = Exclude<LanguageCode, 'ru' | 'en' | 'zh' | 'uk' | 'de' | 'fr' | 'es' | 'it' | 'pt' | 'pl'>;

/** Creates a table that doesn't compile until it has a row for a new language. */
const createFallbackTable: (rows: Record<FallbackLanguage, readonly string[]>) => Names = createNamesTable;

const EN_FULL = list(
  'January, February, March, April, May, June, July, August, September, October, November, December',
);
const EN_SHORT = list('Jan, Feb, Mar, Apr, May, Jun, Jul, Aug, Sep, Oct, Nov, Dec');

/**
 * Not translated: the names of months (from January) and weekdays (from Sunday) by language. MONTHS and MONTHS_SHORT
 * are the forms beside a day of the month. MONTHS_AXIS and MONTHS_NOM are the forms that stand alone. Names for other
 * languages are added at their first use, from `Intl` or from `FALLBACK_CALENDAR_NAMES`.
 */
export const CALENDAR_NAMES: Readonly<Record<CalendarNameKind, Names>> = {
  MONTHS: createNamesTable({
    ru: list('января, февраля, марта, апреля, мая, июня, июля, августа, сентября, октября, ноября, декабря'),
    en: EN_FULL,
    zh: createNumberedNames('月'),
  }),
  MONTHS_SHORT: createNamesTable({
    ru: list('янв, фев, мар, апр, мая, июн, июл, авг, сен, окт, ноя, дек'),
    en: EN_SHORT,
    zh: createNumberedNames('月'),
  }),
  MONTHS_AXIS: createNamesTable({
    ru: list('янв, фев, мар, апр, май, июн, июл, авг, сен, окт, ноя, дек'),
    en: EN_SHORT,
    zh: createNumberedNames('月'),
  }),
  MONTHS_NOM: createNamesTable({
    ru: list('Январь, Февраль, Март, Апрель, Май, Июнь, Июль, Август, Сентябрь, Октябрь, Ноябрь, Декабрь'),
    en: EN_FULL,
    zh: list('一月, 二月, 三月, 四月, 五月, 六月, 七月, 八月, 九月, 十月, 十一月, 十二月'),
  }),
  WEEKDAYS: createNamesTable({
    ru: list('вс, пн, вт, ср, чт, пт, сб'),
    en: list('Sun, Mon, Tue, Wed, Thu, Fri, Sat'),
    zh: list('周日, 周一, 周二, 周三, 周四, 周五, 周六'),
  }),
};

/** Not translated: the full names of months in languages in which many browsers can't format dates. */
const FALLBACK_MONTHS = createFallbackTable({
  be: list(
    'студзеня, лютага, сакавіка, красавіка, мая, чэрвеня, ліпеня, жніўня, верасня, кастрычніка, лістапада, снежня',
  ),
  kk: list('қаңтар, ақпан, наурыз, сәуір, мамыр, маусым, шілде, тамыз, қыркүйек, қазан, қараша, желтоқсан'),
  uz: list('yanvar, fevral, mart, aprel, may, iyun, iyul, avgust, sentabr, oktabr, noyabr, dekabr'),
  ky: list('январь, февраль, март, апрель, май, июнь, июль, август, сентябрь, октябрь, ноябрь, декабрь'),
  tg: list('январ, феврал, март, апрел, май, июн, июл, август, сентябр, октябр, ноябр, декабр'),
  hy: list(
    'հունվարի, փետրվարի, մարտի, ապրիլի, մայիսի, հունիսի, հուլիսի, օգոստոսի, սեպտեմբերի, հոկտեմբերի, նոյեմբերի, դեկտեմբերի',
  ),
  az: list('yanvar, fevral, mart, aprel, may, iyun, iyul, avqust, sentyabr, oktyabr, noyabr, dekabr'),
  ka: list(
    'იანვარი, თებერვალი, მარტი, აპრილი, მაისი, ივნისი, ივლისი, აგვისტო, სექტემბერი, ოქტომბერი, ნოემბერი, დეკემბერი',
  ),
});

/** Not translated: the short forms of `FALLBACK_MONTHS`. */
const FALLBACK_SHORT = createFallbackTable({
  be: list('студ, лют, сак, крас, мая, чэрв, ліп, жн, вер, каст, ліст, снеж'),
  kk: list('қаң, ақп, нау, сәу, мам, мау, шіл, там, қыр, қаз, қар, жел'),
  uz: list('yan, fev, mar, apr, may, iyn, iyl, avg, sen, okt, noy, dek'),
  ky: list('янв, фев, мар, апр, май, июн, июл, авг, сен, окт, ноя, дек'),
  tg: list('янв, фев, мар, апр, май, июн, июл, авг, сен, окт, ноя, дек'),
  hy: list('հնվ, փտվ, մրտ, ապր, մյս, հնս, հլս, օգս, սեպ, հոկ, նոյ, դեկ'),
  az: list('yan, fev, mar, apr, may, iyn, iyl, avq, sen, okt, noy, dek'),
  ka: list('იან, თებ, მარ, აპრ, მაი, ივნ, ივლ, აგვ, სექ, ოქტ, ნოე, დეკ'),
});

/** Not translated: the names of months and weekdays for languages in which many browsers can't format dates. */
export const FALLBACK_CALENDAR_NAMES: Readonly<Record<CalendarNameKind, Names>> = {
  MONTHS: FALLBACK_MONTHS,
  MONTHS_SHORT: FALLBACK_SHORT,
  MONTHS_AXIS: createNamesTable({
    ...FALLBACK_SHORT,
    be: list('студ, лют, сак, крас, май, чэрв, ліп, жн, вер, каст, ліст, снеж'),
  }),
  MONTHS_NOM: createNamesTable({
    ...Object.fromEntries(
      Object.entries(FALLBACK_MONTHS).map(([code, names]) => [
        code,
        names.map((name) => capitalizeFirstLetter(name, code)),
      ]),
    ),
    be: list(
      'Студзень, Люты, Сакавік, Красавік, Май, Чэрвень, Ліпень, Жнівень, Верасень, Кастрычнік, Лістапад, Снежань',
    ),
    hy: list(
      'Հունվար, Փետրվար, Մարտ, Ապրիլ, Մայիս, Հունիս, Հուլիս, Օգոստոս, Սեպտեմբեր, Հոկտեմբեր, Նոյեմբեր, Դեկտեմբեր',
    ),
  }),
  WEEKDAYS: createFallbackTable({
    be: list('нд, пн, аў, ср, чц, пт, сб'),
    kk: list('жс, дс, сс, ср, бс, жм, сб'),
    uz: list('Ya, Du, Se, Ch, Pa, Ju, Sh'),
    ky: list('жш, дш, шш, шр, бш, жм, иш'),
    tg: list('Яш, Дш, Сш, Чш, Пш, Ҷм, Шб'),
    hy: list('կիր, երկ, երք, չրք, հնգ, ուր, շբթ'),
    az: list('B, Be, Ça, Ç, Ca, C, Ş'),
    ka: list('კვ, ორშ, სამ, ოთხ, ხუთ, პარ, შაბ'),
  }),
};

const intlSupportByLanguage = new Map<string, boolean>();

/** Whether the browser can format dates in the language. Some browsers use English or numbers instead. */
export function hasIntlDateSupport(languageCode: string): boolean {
  const before = intlSupportByLanguage.get(languageCode);
  if (before !== undefined) return before;
  let answer = false;
  try {
    const format = new Intl.DateTimeFormat(LOCALE_BY_LANGUAGE[languageCode] ?? languageCode, {
      month: 'long',
      timeZone: 'UTC',
    });
    const month = format.format(Date.UTC(2023, 10, 15));
    answer = format.resolvedOptions().locale.split('-')[0] === languageCode && !/^M?\d+$/.test(month);
  } catch {
    // `Intl` may throw an error if the browser doesn't know the language. The answer then stays false.
  }
  intlSupportByLanguage.set(languageCode, answer);
  return answer;
}

function removeFinalDot(name: string): string {
  return name.replace(/\.$/, '');
}

function createIntlNames(kind: CalendarNameKind, languageCode: string): readonly string[] {
  const locale = LOCALE_BY_LANGUAGE[languageCode] ?? languageCode;
  if (kind === 'WEEKDAYS') {
    const format = new Intl.DateTimeFormat(locale, { weekday: 'short', timeZone: 'UTC' });
    return Array.from({ length: 7 }, (_, i) => removeFinalDot(format.format(Date.UTC(2023, 0, 1 + i))));
  }
  const month = kind === 'MONTHS' || kind === 'MONTHS_NOM' ? 'long' : 'short';
  const besideDay = kind === 'MONTHS' || kind === 'MONTHS_SHORT';
  const format = new Intl.DateTimeFormat(locale, { month, timeZone: 'UTC', ...(besideDay ? { day: 'numeric' } : {}) });
  return Array.from({ length: 12 }, (_, i) => {
    const date = Date.UTC(2023, i, 15);
    if (!besideDay)
      return kind === 'MONTHS_NOM'
        ? capitalizeFirstLetter(removeFinalDot(format.format(date)), languageCode)
        : removeFinalDot(format.format(date));
    return removeFinalDot(format.formatToParts(date).find((part) => part.type === 'month')?.value ?? String(i + 1));
  });
}

export function getCalendarNames(kind: CalendarNameKind, languageCode: string): readonly string[] {
  const own = CALENDAR_NAMES[kind][languageCode];
  if (own) return own;
  const english = CALENDAR_NAMES[kind]['en'] ?? [];
  let names = FALLBACK_CALENDAR_NAMES[kind][languageCode] ?? english;
  if (hasIntlDateSupport(languageCode)) {
    try {
      names = createIntlNames(kind, languageCode);
    } catch {
      names = english;
    }
  }
  CALENDAR_NAMES[kind][languageCode] = names;
  return names;
}
