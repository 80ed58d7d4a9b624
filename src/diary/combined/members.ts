/** Loads the portfolios that a combined portfolio adds up. These portfolios are called its members. */
import { DiaryIndex } from '../document/diary-index';
import { replayLedger } from '../ledger/ledger';
import { getBitcoinAndUsdcPrices } from '../rates/market-snapshot';
import { migrateDiary } from '../opening/migrate';
import { readClosedPortfolio } from '../registry/portfolio-files';
import { findPortfolioEntry } from '../registry/portfolio-registry';
import { isCombinedPortfolio, isLinkedPortfolio } from '../registry/portfolio-kind';
import type { Day, DayView, Diary, LedgerReplay, MemberInfo } from '../types';
import { computeDiary } from '../days/compute-diary';
import { getToday } from '../../foundation/time/days';

/** A member of a combined portfolio, with its replayed ledger. */
export interface MemberPortfolio {
  id: string;
  name: string;
  doc: Diary;
  ledger: LedgerReplay;
  /**
   * The computed figures of this member's days. The combined portfolio adds up the figures of all members for its days
   * up to the latest baseline. Empty if no member has a baseline.
   */
  views: readonly DayView[];
}

/** Functions that turn a member's asset ids and category names into those of the combined portfolio. */
export interface MemberNameMapping {
  asset(id: string): string;
  cat(name: string): string;
}

export interface MappedMember extends MemberPortfolio {
  names: MemberNameMapping;
}

/** Reads a portfolio by its id, or returns null if there is none. */
export type PortfolioLoader = (id: string) => Diary | null;

export interface LoadedMembers {
  members: MemberPortfolio[];
  /** Ids of members whose files are missing or can't be used. */
  missing: string[];
  /** The latest baseline day of any member, or an empty text when no member has a baseline. */
  lastReportDay: Day;
}

function tryOrNull<Result>(id: string, make: () => Result): Result | null {
  try {
    return make();
  } catch (error) {
    console.error('sum', id, error);
    return null;
  }
}

function loadUsableMember(id: string, loadPortfolio: PortfolioLoader): Diary | null {
  const doc = loadPortfolio(id);
  if (!doc?.settings || isCombinedPortfolio(doc) || !Array.isArray(doc.ops)) return null;
  migrateDiary(doc);
  return doc;
}

function createMemberPortfolio(id: string, doc: Diary, lastReportDay: Day): MemberPortfolio {
  const { ledger, views } = lastReportDay
    ? computeDiary(doc, getBitcoinAndUsdcPrices())
    : { ledger: replayLedger(new DiaryIndex(doc), getToday()), views: [] };
  return { id, name: findPortfolioEntry(id)?.name || doc.settings.portfolioName || id, doc, ledger, views };
}

/** Loads the members in the order in which the combined portfolio lists them. */
export function loadMemberPortfolios(
  combined: Diary,
  loadPortfolio: PortfolioLoader = readClosedPortfolio,
): LoadedMembers {
  const ids = combined.sum?.members ?? [];
  const found = ids.map((id) => ({
    id,
    doc: id === combined.pfId ? null : tryOrNull(id, () => loadUsableMember(id, loadPortfolio)),
  }));
  const lastReportDay = found.reduce(
    (last, { doc }) => (doc?.baseline && doc.baseline.d > last ? doc.baseline.d : last),
    '',
  );
  const members = found.flatMap(
    ({ id, doc }) => (doc && tryOrNull(id, () => createMemberPortfolio(id, doc, lastReportDay))) ?? [],
  );
  return { members, missing: ids.filter((id) => !members.some((one) => one.id === id)), lastReportDay };
}

/** What the combined portfolio stores about a member to show it in lists. */
export function createMemberPortfolioInfo({ id, name, doc }: MemberPortfolio): MemberInfo {
  const api = isLinkedPortfolio(doc) ? doc.api : undefined;
  return {
    id,
    name,
    kind: api ? 'api' : 'hand',
    ...(api?.ex && { ex: api.ex }),
    ...(api?.chain && { chain: api.chain }),
    ...(api?.lastOk && { lastOk: api.lastOk }),
    n: doc.ops.length,
    base: doc.baseline !== null,
    ...(doc.updatedAt && { d: doc.updatedAt }),
  };
}
