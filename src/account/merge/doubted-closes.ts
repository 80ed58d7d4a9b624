/**
 * Earlier versions store what they saw of a share last as if the market had closed at it, and the bank's own rate where nobody
 * heard the exchangers; no day tells the difference. So a copy says whether its writer knows better. Of one that says nothing,
 * the shares' closes and such rates that are new here are doubted: they are looked up once more.
 */
import { isTv } from '../../diary/document/assets';
import { doubt, doubtRate, isFinal, knownPrice, knownRate } from '../../diary/days/known';
import { inWhole } from '../../diary/document/quote-money';
import { fiatCfg, fiatCodes } from '../../diary/document/currencies';
import type { Settings } from '../../diary/settings';
import type { Asset, DayRecord } from '../../diary/types';
import { isRecord, listOr, recordOr } from '../../foundation/untrusted';
import { dayFrom } from './closed-days';
import { type Copy, entriesOf, type Entry, type Loose } from './copy';
import { isImported } from './user-data';

/** What was doubted since the app began, by the revision of the copy that brought them. */
export type Doubted = Map<string, number>;

interface Revisions {
  /** The copy's. */
  rev: number;
  /** The latest that was taken: one that came while the person was typing wasn't. */
  taken: number | undefined;
}

const daysOf = ({ days }: Loose): DayRecord[] => listOr(days).map(dayFrom);

/** Each with the currency that it is quoted in. */
type Shares = readonly { id: string; money: string }[];

function sharesIn({ assets }: Loose): Shares {
  const records = listOr(assets).filter(isRecord) as unknown as Asset[];
  return records.filter(isTv).map(({ id, cur }) => ({ id, money: inWhole(1, cur).cur }));
}

const isGraded = ({ settings }: Loose): boolean => Boolean(recordOr(settings)['closesGraded']);

/** The person's own rate is none of them. */
function reckonedRates(day: DayRecord, settings: Settings): string[] {
  return fiatCodes(settings).filter((code) => {
    const { src, manual } = fiatCfg(settings, code);
    const known = knownRate(day, code);
    return src === 'bestchange' && known && !known.buy && !known.away && known.rate !== manual;
  });
}

/** What may be wrong in a day, by name, each with what says so in its record. */
function doubtsOf(day: DayRecord, ours: DayRecord | undefined, shares: Shares, settings: Settings): Doubts {
  if (isImported(day)) return [];
  const isOurRate = (code: string): boolean =>
    Boolean(ours && knownRate(ours, code)?.rate === knownRate(day, code)?.rate);
  // There a merge may have put our close in dollars beside another rate.
  const isOurClose = ({ id, money }: Shares[number]): boolean =>
    Boolean(ours && isFinal(ours, id) && knownPrice(ours, id)?.p === knownPrice(day, id)?.p && isOurRate(money));
  const closes = shares.filter((share) => isFinal(day, share.id) && !isOurClose(share));
  const rates = reckonedRates(day, settings).filter((code) => !isOurRate(code));
  return [
    ...closes.map(({ id }) => [id, () => doubt(day, id)] as const),
    ...rates.map((code) => [`a dollar in ${code}`, () => doubtRate(day, code)] as const),
  ];
}

type Doubts = (readonly [name: string, say: () => void])[];

/** Each is doubted once: two versions that look it up apart mustn't go on correcting each other. */
function withDoubtedDays(
  { id, db }: Entry,
  here: Loose,
  settings: Settings,
  { rev, taken = 0 }: Revisions,
  doubted: Doubted,
): Loose {
  const shares = sharesIn(db);
  // There the mark goes along to portfolios that were never looked through: then what is here proves nothing.
  const isProof = isGraded(here) || !isGraded(db);
  const known = new Map(isProof ? daysOf(here).map((day) => [day.d, day]) : []);
  let isNew = false;
  const days = daysOf(db);
  for (const day of days) {
    for (const [name, say] of doubtsOf(day, known.get(day.d), shares, settings)) {
      const one = [id, day.d, name].join();
      if ((doubted.get(one) ?? Infinity) <= taken) continue;
      say();
      doubted.set(one, rev);
      isNew = true;
    }
  }
  return isNew ? { ...db, days } : db;
}

/** The copy itself stays as it is. */
export function withDoubts(
  copy: Copy & { closes?: unknown },
  here: () => Copy,
  revisions: Revisions,
  doubted: Doubted,
): Copy {
  if (copy.closes) return copy;
  const own = new Map(entriesOf(here()).map(({ id, db }) => [id, db]));
  const entries = entriesOf(copy);
  // Those of the app lie with the portfolio that was open.
  const settings = recordOr(copy.db['settings']) as unknown as Settings;
  const [db, ...others] = entries.map((one) =>
    withDoubtedDays(one, own.get(one.id) ?? {}, settings, revisions, doubted),
  );
  if ([db, ...others].every((one, place) => one === entries[place]?.db)) return copy;
  const portfolios = others.map((one, place) => ({ ...entries[place + 1], db: one }));
  return { ...copy, db, ...(portfolios.length > 0 && { portfolios }) } as unknown as Copy;
}
