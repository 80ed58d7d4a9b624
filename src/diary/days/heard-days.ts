/** What the exchangers said on a day is the same in every portfolio, whichever device has closed it there. */
import { fiatCfg } from '../document/currencies';
import { joinHeard, MOST_HEARD } from '../rates/heard';
import type { DayRecord, Diary, Heard, HeardRate } from '../types';
import { isReport } from './day-views';
import { knownRate, type QuotedIn, setRate } from './known';

/** Earlier versions kept it in the diary that was open, and in the days that it closed. */
export function hearFromDays({ days, live, settings }: Diary): void {
  const found: Heard = {};
  const add = (day: string, code: string, rate: number | null | undefined, buy: number | null | undefined): void => {
    if (rate && !settings.heard?.[day]?.[code]) (found[day] ??= {})[code] = { rate, ...(buy && { buy }) };
  };
  for (const day of days.slice(-MOST_HEARD)) {
    if (isReport(day) || !(day.fxBuy || day.fxb)) continue;
    for (const code of ['RUB', ...Object.keys(day.fxb ?? {})]) {
      const { rate, buy } = knownRate(day, code) ?? {};
      if (buy) add(day.d, code, rate, buy);
    }
  }
  for (const [day, { sell, buy }] of Object.entries(live?.offered ?? {})) {
    for (const code of Object.keys(sell)) add(day, code, sell[code], buy[code]);
  }
  if (Object.keys(found).length > 0) settings.heard = joinHeard(settings.heard, found);
  delete live?.offered;
}

/** A closed day that says otherwise, and what was heard. */
type Untold = [day: DayRecord, code: string, heard: HeardRate];

/** The person's own rate stays. */
export function untoldDays({ days, settings }: Pick<Diary, 'days' | 'settings'>): Untold[] {
  const { heard = {} } = settings;
  return days.flatMap((day) => {
    const rates = heard[day.d];
    if (!rates || isReport(day)) return [];
    return Object.entries(rates).flatMap(([code, one]): Untold[] => {
      const { rate, buy } = knownRate(day, code) ?? {};
      const isSame = rate === one.rate && (!one.buy || buy === one.buy);
      const stays = isSame || (rate && rate === fiatCfg(settings, code).manual);
      return stays || !(one.rate > 0) ? [] : [[day, code, one]];
    });
  });
}

export function tellDays(untold: readonly Untold[], quotedIn: QuotedIn): void {
  for (const [day, code, heard] of untold) setRate(day, code, heard, quotedIn);
}
