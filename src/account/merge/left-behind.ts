/** What a person makes on a device beside entries: alerts, favourites, drawings, a demo account. */
import type { Settings } from '../../diary/settings';
import type { Diary } from '../../diary/types';
import { listOr, recordOr } from '../../foundation/untrusted';
import { lastByHand } from './user-data';

interface Made extends Pick<Diary, 'alerts' | 'alertLog'> {
  settings: Pick<Settings, 'watchlist' | 'chartDraw' | 'paper'>;
}

/** Those of it of whose ids `keeps` says so. */
function madeIn({ alerts, alertLog, settings }: Diary, keeps: (id: string) => boolean): Made {
  const kept = (list: unknown, key = 'id'): unknown[] =>
    listOr(list).filter((one) => keeps(String(recordOr(one)[key])));
  const { watchlist, chartDraw, paper } = settings;
  const groups = listOr(recordOr(watchlist)['groups'])
    .map(recordOr)
    .map((group) => ({ ...group, items: kept(group['items']) }))
    .filter(({ items }) => items.length > 0);
  const drawings = Object.entries(recordOr(chartDraw)).map(([instrument, list]) => [instrument, kept(list)] as const);
  return {
    alerts: kept(alerts),
    alertLog: kept(alertLog, 'alert'),
    settings: {
      watchlist: groups.length > 0 ? { ...recordOr(watchlist), groups } : undefined,
      chartDraw: Object.fromEntries(drawings.filter(([, list]) => list.length > 0)),
      // Whoever goes on with a demo account makes it theirs.
      paper: keeps(String(lastByHand(paper))) ? paper : undefined,
    },
  };
}

/** The ids of it all. */
export function idsOfMade(doc: Diary): string[] {
  const ids = new Set<string>();
  madeIn(doc, (id) => Boolean(ids.add(id)));
  return [...ids];
}

export function withoutMade(doc: Diary, ids: readonly string[]): Made {
  const gone = new Set(ids);
  return madeIn(doc, (id) => !gone.has(id));
}
