/** Brings a diary up to a snapshot of its account. The operations are all made first, and swapped in at once. */
import type { ApiLink, Diary, Op } from '../../diary/types';
import { positive } from '../link/fields';
import { histVersion, isMadeUp, SIGNED_HIST } from '../link/link';
import type { Snapshot } from '../link/types';
import { Account } from './account';
import { eventOps } from './events';
import { keepInflowEdits } from './inflow-edits';
import { lateEvents } from './late-events';
import { mark } from './marks';
import { recat } from './recat';
import { reconcile } from './reconcile';
import { historyOps } from './whole-history';

export interface Applied {
  added: number;
  /** Corrections of the day that took a newer quantity. */
  updated: number;
  /** The whole history was read, and whether it replaced what the portfolio had of the account. */
  history: boolean;
  rebuilt: boolean;
}

interface Change {
  stay: Op[];
  come: Op[];
  link?: Partial<ApiLink>;
}

/**
 * Binance has holes within its span too: it forgets transfers between wallets after half a year, and the trades of a
 * pair that it has closed. What was taken once stays, unless an earlier version took it under another id.
 */
function takenBefore({ doc, link }: Account): Op[] {
  if (link.ex !== 'binance' || positive(link.hist) < SIGNED_HIST) return [];
  return doc.ops.filter(({ api }) => api === 'trade' || api === 'move' || api === 'fee');
}

/** Only the span that the source still gives is replaced: it no longer has what is older. */
function wholeHistory(account: Account): Change {
  const { doc, link, snapshot } = account;
  const { at, from = at } = snapshot;
  const sign = (op: Op): Op => (isMadeUp(op) || op.api === 'adjust' ? { ...op, run: at } : op);
  const stay = doc.ops.filter(({ api, t }) => !api || t < from).map(sign);
  const kept = stay.filter(({ api }) => api);
  const history = historyOps(account, kept, takenBefore(account));
  return {
    stay,
    come: history.ops.map(sign),
    link: {
      since: at,
      from: (kept.length > 0 && link.from) || history.from,
      hist: histVersion(link),
      gaps: history.gaps,
      created: link.created || at,
    },
  };
}

function newEvents(account: Account): Change {
  const { doc, link, snapshot } = account;
  const since = positive(link.since);
  // Such a correction came from another device's history, and set its quantity against other operations.
  const stay = doc.ops.filter(({ api, t, run }) => api !== 'adjust' || t >= since || run === since);
  if (!since) return { stay, come: [] };
  const come = eventOps(account, (ts) => since < ts && ts <= snapshot.at, stay);
  return { stay, come: [...lateEvents(account, stay, come), ...come] };
}

/** The caller rebuilds and saves. */
export function applySnapshot(
  doc: Diary,
  link: ApiLink,
  snapshot: Snapshot,
  livePrice: (id: string) => number | undefined = () => undefined,
): Applied {
  const account = new Account(doc, link, snapshot, livePrice);
  const history = snapshot.deep === true;
  const rebuilt = history && doc.ops.some(({ api }) => api);
  const change = (history ? wholeHistory : newEvents)(account);
  const ops = [...change.stay, ...change.come];
  const corrections = reconcile(account, ops);
  const corrected = new Set(corrections.map(({ id }) => id));
  const others = ops.filter(({ id }) => !corrected.has(id));

  // The corrections stand last, also among the events of their very moment.
  const before = doc.ops;
  doc.ops = [...others, ...corrections];
  if (history) keepInflowEdits(doc, before, snapshot.at);
  recat(doc);
  Object.assign(link, change.link, { last: snapshot.at });
  mark(link, snapshot);
  const updated = ops.length - others.length;
  return { added: change.come.length + corrections.length - updated, updated, history, rebuilt };
}
