// The exchange: a temple front of six columns on a rusticated base, between office blocks. All measures are in metres.
import { repeat } from '../brush/chance';
import { circle, oval, taper } from '../brush/outlines';
import { drawAt, fillOutline } from '../brush/strokes';
import { spaceBays, paintBlock, paintCornice, getFrontOutline, paintOffices, type Block } from './masonry';
import { paintOutlinedShape, strokeInk, createToneGradient, SLANT, encodeTone, UPRIGHT } from './plate';
import type { View } from './view';

/**
 * Drawn flat, in metres, from the foot at height 8; up is negative here. The capital ends at −16,
 * which is height 24, where the entablature of `paintExchange` begins. Change these heights
 * together.
 */
function column(view: View, x: number): void {
  const { pen, lens } = view;
  drawAt(pen, lens.see([x, 8, -1]), lens.scaleAt([x, 8, -1]), () => {
    const round = createToneGradient(pen, [-1.1, 0], [1.1, 0], [0.5, 0.22, 0, 0, 0, 0.1], UPRIGHT);
    paintOutlinedShape(pen, 'M-1.1 0Q-1.15-8-.9-14H.9Q1.15-8 1.1 0z', round, 0.07);
    strokeInk(pen, [-0.1, 0.32, 0.68].map((flute) => `M${flute * 1.15} -.9L${flute} -13.8`).join(''), 0.05);
    paintOutlinedShape(pen, 'M-.9-14Q-.9-15.2-1.5-16H1.5Q.9-15.2.9-14z', encodeTone(0.4, UPRIGHT), 0.07);
    // The upper row comes first, so the lower one overlaps it. Centring each row sets four leaves
    // at ±0.31 and ±0.93 and three at 0 and ±0.62, so the lower leaves stand in the gaps of the
    // upper.
    for (const [y, leaves] of [
      [-15, 4],
      [-14.3, 3],
    ] as const)
      repeat(leaves, (leaf) =>
        paintOutlinedShape(pen, oval((leaf - (leaves - 1) / 2) * 0.62, y, 0.25, 0.42), encodeTone(0), 0.06),
      );
    paintOutlinedShape(pen, circle(-1.25, -15.6, 0.3) + circle(1.25, -15.6, 0.3), encodeTone(0), 0.08);
    // The rings of the foot come last because they cover the lower end of the shaft.
    for (const [y, half] of [
      [-0.7, 1.25],
      [-0.3, 1.45],
    ] as const)
      paintOutlinedShape(pen, taper([-half, y], 0.18, [half, y], 0.18), encodeTone(0), 0.07);
  });
}

/** The marble figures in the gable: one stands in the middle, the others bend toward the corners. */
function statuary({ pen, lens }: View): void {
  for (const x of [-11.5, 11.5, -8.6, 8.6, -5.7, 5.7, -2.9, 2.9, 0]) {
    // The height falls with the slope of the gable. At x = 11.5 a figure is about 1.2 tall where
    // the recess is about 1.4 high; in the middle it is 4.3 under 5.2. `stoop` is 0 in the middle;
    // elsewhere it moves the shoulders toward the middle, and the feet go the other way.
    const [tall, stoop] = [4.3 - Math.abs(x) * 0.27, -Math.sign(x) * (0.2 + Math.abs(x) * 0.04)];
    drawAt(pen, lens.see([x, 28.3, 0.4]), lens.scaleAt([x, 28, 0]), () => {
      const shoulders = [stoop, 0.95 - tall] as const;
      // The middle figure stretches out both arms, the others just the one toward the middle.
      const arms = (x ? [-Math.sign(x)] : [-1, 1]).map((side) =>
        taper(shoulders, 0.2, [stoop + side * 1.3, 1.5 - tall], 0.13),
      );
      const body = taper([-stoop * 1.6, -0.4], 0.42, [0, -0.6], 0.6) + taper([0, -0.6], 0.55, shoulders, 0.44);
      // Body and arms go into one outline: the fill follows the stroke and hides the lines where
      // the parts overlap. The head is separate and so keeps its contour.
      paintOutlinedShape(pen, body + arms.join(''), encodeTone(0), 0.06);
      paintOutlinedShape(pen, circle(stoop * 1.2, 0.28 - tall, 0.32), encodeTone(0), 0.06);
    });
  }
}

function gable(view: View): void {
  const { pen, lens } = view;
  const triangle = (half: number, foot: number, tip: number): string =>
    lens.face([-half, foot, 1], [0, tip, 1], [half, foot, 1]);
  paintOutlinedShape(pen, triangle(19.8, 28, 34.8), encodeTone(0));
  strokeInk(pen, triangle(18.2, 28, 34.2), 0.6);
  // The recess is dark so that the white figures of `statuary`, painted next, stand out.
  paintOutlinedShape(pen, triangle(15.8, 28.3, 33.5), encodeTone(0.8));
  statuary(view);
}

function base(view: View): void {
  const { pen, lens } = view;
  const podium: Block = [
    [-18.5, 18.5],
    [0, 7.4],
    [-14, 0.6],
  ];
  paintBlock(view, podium);
  repeat(7, (course) => strokeInk(pen, lens.edge([-18.5, course + 0.6, 0.6], [18.5, course + 0.6, 0.6]), 0.5));
  // Seven doors, with centres from −15 to 15. Just the centre of each bay is used, so the share of
  // 0.46 has no effect on the width of a door.
  for (const [left, right] of spaceBays([-17.5, 17.5], 5, 0.46)) {
    const place = [(left + right) / 2, 0, 0.6] as const;
    drawAt(pen, lens.see(place), lens.scaleAt(place), () => {
      paintOutlinedShape(pen, 'M-1.5 0V-4.4A1.5 1.5 0 0 1 1.5-4.4V0z', encodeTone(0), 0.06);
      fillOutline(pen, 'M-1.05 0V-4.4A1.05 1.05 0 0 1 1.05-4.4V0z', encodeTone(0.8));
    });
  }
  // The ledge ends at 7.3 + 0.7 = 8, the height on which the columns stand.
  paintCornice(view, podium, 7.3, 0.7, 0.45);
}

function pennant({ pen, lens }: View, x: number): void {
  drawAt(pen, lens.see([x, 35, -2]), lens.scaleAt([x, 35, -2]), () => {
    strokeInk(pen, 'M0 0V-4.6', 0.14);
    paintOutlinedShape(
      pen,
      'M0-4.5Q1.2-5 2.2-4.3T4.6-4.2L3.7-3.4 4.5-2.6Q3.2-2.2 2.2-2.8T0-2.7z',
      encodeTone(0.4, SLANT),
      0.06,
    );
  });
}

/**
 * Nothing here tests depth: what is painted later covers what is there. The order therefore runs
 * from the attic and the dark hall through the columns to the podium, entablature and gable. Keep
 * it when adding parts.
 */
export function paintExchange(view: View): void {
  const { pen, lens } = view;
  const attic: Block = [
    [-18, 18],
    [8, 34.4],
    [-14, -3],
  ];
  paintBlock(view, attic, 0.24);
  paintCornice(view, attic, 34.2, 0.8, 0.5);
  for (const x of [-16.5, 16.5]) pennant(view, x);
  const hall = createToneGradient(pen, lens.see([0, 24, -3]), lens.see([0, 8, -3]), [0.98, 0.8, 0.62], UPRIGHT);
  fillOutline(pen, getFrontOutline(view, [-17, 17], [8, 24], -3), hall);
  for (const y of [12, 16, 20]) fillOutline(pen, getFrontOutline(view, [-17, 17], [y, y + 0.22], -3), encodeTone(0.1));
  const piers = [-18, 15.8].map((left): Block => [
    [left, left + 2.2],
    [8, 24],
    [-3, 0],
  ]);
  // With the eye left of the centre, the right pier is the far one. It goes behind the columns;
  // the near pier is painted after them, because its side can cover the outermost column.
  const [farPier, nearPier] = view.eye[0] < 0 ? piers.toReversed() : piers;
  if (farPier) paintBlock(view, farPier);
  repeat(6, (at) => column(view, (at - 2.5) * 5.2));
  if (nearPier) paintBlock(view, nearPier);
  base(view);
  const entablature: Block = [
    [-18.2, 18.2],
    [24, 27.2],
    [-3, 0.2],
  ];
  paintBlock(view, entablature);
  strokeInk(pen, lens.edge([-18.2, 24.9, 0.2], [18.2, 24.9, 0.2]), 0.6);
  // 31.2 / 5.2 gives six bays whose centres, −13 to 13, lie exactly above the columns.
  for (const boss of spaceBays([-15.6, 15.6], 5.2, 0.1))
    fillOutline(pen, getFrontOutline(view, boss, [25.25, 25.8], 0.2), encodeTone(1));
  paintCornice(view, entablature, 27.2, 0.8, 1);
  // These 40 light teeth lie within the shadow that `paintCornice` lays from 26.2 to 27.2, so they
  // must follow it.
  for (const tooth of spaceBays([-18, 18], 0.9, 0.5))
    fillOutline(pen, getFrontOutline(view, tooth, [26.3, 27.1], 0.2), encodeTone(0));
  gable(view);
}

/** Office buildings on one side of the exchange (−1 left, 1 right), the farthest first. */
export function paintNeighbours(view: View, side: number): void {
  // Each row holds the near edge, the far edge and the height, with distances measured from the
  // middle of the exchange, outermost house first.
  const houses =
    side < 0
      ? [
          [62, 90, 30],
          [42, 61, 21],
          [23, 41, 27],
        ]
      : [
          [60, 90, 24],
          [40, 59, 33],
          [22, 39, 25],
        ];
  // Seen from the other side or from the centre, the outer houses are the farther ones and the
  // listed order fits. From the same side it is reversed.
  const away = Math.sign(view.eye[0]) !== side;
  for (const [from = 0, to = 0, height = 0] of away ? houses : houses.toReversed()) {
    // On the left the edges swap as well as change sign, [62, 90] to [−90, −62], because a `Span`
    // must run from low to high for `paintBlock` to find the visible side.
    const house: Block = [side < 0 ? [-to, -from] : [from, to], [0, height], [-22, -5]];
    paintOffices(view, house, 3, height > 26 ? 0.17 : 0);
    paintCornice(view, house, 6.4, 0.5, 0.3);
    paintCornice(view, house, height, 0.9, 0.8);
  }
}

/** Towers in the haze behind the street. */
export function paintSkyline(view: View, towers: readonly (readonly [x: number, height: number])[]): void {
  // Each tower is three blocks, the slimmest and tallest first. The wider ones reach farther
  // forward and cover its lower part, which leaves steps: a height of 50 gives 50, 46 and 40.
  for (const [x, height] of towers)
    for (const [half, share] of [
      [3, 1],
      [6, 0.92],
      [9, 0.8],
    ] as const)
      paintOffices(
        view,
        [
          [x - half, x + half],
          [0, height * share],
          [-90 - half, -90 + half],
        ],
        3,
        0,
        true,
      );
}
