import { along } from '../geometry/segments';
import type { Spot, View } from '../geometry/view';
import { ends, type Sketch, widthOf } from './drawing';
import { betweenEnds, bothEnds, type Tool } from './tool';

/** The width with which the second line runs through a spot. */
export function widthThrough(drawing: Sketch, spot: Spot, view: View): number {
  return spot.v - view.priceOn(...ends(drawing), spot.t);
}

export const channel: Tool = {
  name: 'Параллельный канал',
  icon: 'M3.5 13 17 4M7 20l13.5-9',
  pts: 3,
  handles(drawing, view) {
    const [a, b] = ends(drawing);
    const t = Math.round(view.timeOf((view.idxOf(a.t) + view.idxOf(b.t)) / 2));
    const spot = { t, v: view.priceOn(a, b, t) + widthOf(drawing) };
    return [...bothEnds(drawing), { key: 'c', spot, put: (to) => ({ off: widthThrough(drawing, to, view) }) }];
  },
  figure({ drawing, a, b, view }) {
    const beside = ({ t, v }: Spot) => view.toScreen({ t, v: v + widthOf(drawing) });
    const [from, to] = ends(drawing);
    const [a2, b2] = [beside(from), beside(to)];
    return {
      shapes: [
        { kind: 'area', points: [a, b, b2, a2, a], pen: { alpha: 0.1 } },
        { kind: 'line', points: [a, b] },
        { kind: 'line', points: [a2, b2] },
        { kind: 'line', points: [along(a, a2), along(b, b2)], pen: { dash: [4, 4], w: 1, alpha: 0.7 }, guide: true },
      ],
      spine: [a, b],
    };
  },
  lasts: betweenEnds,
};
