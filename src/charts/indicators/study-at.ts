/** Finds the indicator under the pointer. */
import type { Point } from '../model/types';
import { bottomShare } from './paint/overlays';
import { paneAt } from './pane-layout';
import { studyKind } from './study-params';
import type { StudyHost, StudyValue } from './types';
import { values } from './values';

/** The largest distance to a line in pixels. */
const REACH = 7;

function pricesAt(value: StudyValue, index: number): (number | null | undefined)[] {
  switch (value.form) {
    case 'line':
      return [value.main[index]];
    case 'band':
      return [value.up[index], value.dn[index], value.mid[index]];
    case 'dots':
      return [value.at[index]?.long?.price, value.at[index]?.short?.price];
    case 'bubbles':
      return value.at[index]?.map(({ price }) => price) ?? [];
    default:
      return [];
  }
}

export function studyAt(host: StudyHost, { x, y }: Point): string | null {
  const { chart, key } = host;
  if (!chart.layout) return null;
  const pane = paneAt(host, y);
  if (pane) return pane.id;
  const { padL, padT, plotW, plotH, Y } = chart.layout;
  const points = chart.points();
  const index = chart.indexAt(x);
  if (x < padL || x > padL + plotW || y < padT || y > padT + plotH || !points[index]) return null;

  let nearest: string | null = null;
  let distance = REACH;
  for (const [id, value] of values(host, points)) {
    if (studyKind(id) === 'pane') continue;
    for (const price of pricesAt(value, index)) {
      const difference = price == null ? Infinity : Math.abs(Y(price) - y);
      if (difference < distance) [nearest, distance] = [id, difference];
    }
  }
  const share = bottomShare(key);
  return nearest ?? (share > 0 && y >= padT + plotH * (1 - share) ? 'volume' : null);
}
