/**
 * Days that were closed late used to take the rate of that moment, so many in a row have one and the same.
 * They are found here, to be asked for once more.
 */
import { engine } from '../../diary/engine';
import type { DayRecord, Diary } from '../../diary/types';
import { sharesIn } from './shares-in';

/** Over a weekend a rate rightly stands still. */
const WEEKEND = 3;

function rateOf(day: DayRecord, code: string): number | null {
  return (code === 'RUB' ? day.fx : day.fxs?.[code]) || null;
}

function asked({ settings }: Diary): readonly string[] {
  return settings.ratesAskedAgain ?? [];
}

export function lateRates(doc: Diary, code: string): ReadonlySet<DayRecord> {
  const late = new Set<DayRecord>();
  if (asked(doc).includes(code) || engine.fiatCfg(code).src === 'manual') return late;
  let run: DayRecord[] = [];
  const end = () => {
    if (run.length > WEEKEND) for (const day of run) late.add(day);
    run = [];
  };
  for (const day of doc.days) {
    const rate = day.src === 'auto' && !day.m ? rateOf(day, code) : null;
    if (!run[0] || rate !== rateOf(run[0], code)) end();
    if (rate) run.push(day);
  }
  end();
  return late;
}

/** Rouble shares were made dollars at the wrong rate itself. In roubles they cost what they did. */
export function recountShares(doc: Diary, day: DayRecord, rate: number): void {
  for (const { id } of sharesIn(doc, 'RUB')) {
    const close = day.assets?.[id];
    if (close?.p && day.fx) close.p *= day.fx / rate;
  }
}

/** What was derived from the wrong rate goes with it: the buying rate, and the dollar closes of shares in that currency. */
export function dropDerived(doc: Diary, days: Iterable<DayRecord>, code: string): void {
  const shares = sharesIn(doc, code);
  for (const day of days) {
    if (code === 'RUB') delete day.fxBuy;
    else delete day.fxb?.[code];
    const priced = shares.filter(({ id }) => day.assets?.[id]?.p).map(({ id }) => id);
    if (priced.length > 0) day.awaits = [...new Set([...(day.awaits ?? []), ...priced])];
  }
}

export function noteAsked(doc: Diary, code: string): void {
  doc.settings.ratesAskedAgain = [...asked(doc), code];
}
