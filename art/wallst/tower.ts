// The boom: a stepped tower that rises above its neighbours, and an airship. All measures are in metres.
import { ease } from '../brush/colour';
import { box, oval } from '../brush/outlines';
import type { CanvasContext } from '../brush/paper';
import { drawAt, fillOutline } from '../brush/strokes';
import { paintOffices, type Block } from './masonry';
import {
  paintOutlinedShape,
  LEVEL,
  createPlate,
  printPlate,
  strokeInk,
  createToneGradient,
  encodeTone,
  UPRIGHT,
} from './plate';
import { drawInScene, createView, type View } from './view';

/** The tower's parts from top to bottom: half the width, and the heights between which each part is. */
const STEPS = [
  [4, 226, 238],
  [7, 214, 226],
  [10.5, 198, 214],
  [15, 176, 198],
  [19, 60, 176],
] as const;

/**
 * Paints from the mast downward. The eye is near the ground, so each wider part stands in front of
 * the foot of the narrower one above it and has to be painted after it.
 */
export function paintTower(view: View): void {
  const { pen } = view;
  // The mast stands at 237, a metre below the top of the first part, which is painted next and
  // hides its foot. Its tip is at 267.
  drawInScene(view, [0, 237, 0], 1, () =>
    paintOutlinedShape(
      pen,
      'M-2.4 0-1-9 0-30 1-9 2.4 0z',
      createToneGradient(pen, [-2, 0], [2, 0], [0.9, 0, 0], UPRIGHT),
      0.3,
    ),
  );
  // For the entry with half width 19 the body is 38 wide and ends at 176. Its projecting middle
  // spans -8.55 to 8.55, rises to 181.7 and reaches from 19 to 20.6 in depth, so it starts exactly
  // at the front wall.
  for (const [half, bottom, top] of STEPS) {
    paintOffices(
      view,
      [
        [-half, half],
        [bottom, top],
        [-half, half],
      ],
      4.6,
      0,
      true,
    );
    // The middle of each part's front projects, and is higher than the part itself.
    paintOffices(
      view,
      [
        [-half * 0.45, half * 0.45],
        [bottom, top + half * 0.3],
        [half, half + 1.6],
      ],
      4.2,
      0,
      true,
    );
  }
  // Each block gives its range across, in height and in depth. The two broad, low blocks must stay
  // last: they enclose the others on the ground and cover their lower storeys.
  const wings: Block[] = [
    [
      [10, 27],
      [0, 112],
      [4, 25],
    ],
    [
      [-27, -19],
      [0, 128],
      [-14, 12],
    ],
    [
      [-27, -10],
      [0, 112],
      [14, 25],
    ],
    [
      [-33, 33],
      [0, 74],
      [-20, 31],
    ],
    [
      [-40, 40],
      [0, 46],
      [-24, 38],
    ],
  ];
  for (const wing of wings) paintOffices(view, wing, 4.8, 0, true);
}

/**
 * The origin is the middle of the hull, which is 96 units long. Fins and cabin are painted first
 * so that the hull covers the places where they join it.
 */
export function paintAirship(pen: CanvasContext): void {
  paintOutlinedShape(pen, 'M-30-5-42-14H-48L-44 0-48 14H-42L-30 5z', encodeTone(0.5, UPRIGHT));
  paintOutlinedShape(pen, box(4, 9, 17, 6, 2.5), encodeTone(0.8));
  const hull = 'M-48 0C-20-16 46-17 48 0 46 17-20 16-48 0z';
  paintOutlinedShape(pen, hull, createToneGradient(pen, [0, -12], [0, 12], [0, 0, 0.2, 0.7], LEVEL));
  strokeInk(pen, 'M-46 0Q10-12 47-1M-46 0H48', 0.5);
}

export function tower(width: number, height: number): HTMLCanvasElement {
  const pen = createPlate(width, height, (x, y) => 0.26 * ease(130, 330, y) * ease(270, 130, Math.abs(x - 240)));
  // The eye is about 616 metres from the origin, so a metre there takes 1640 / 616, or about 2.7
  // pixels. The mast's tip, 253 metres above the eye, lands near y 26, just inside a plate 760
  // high.
  const view = createView(pen, [-330, 14, 520], 1640, [240, 700]);
  fillOutline(pen, oval(240, 735, 260, 30), encodeTone(0.3));
  const behind: Block[] = [
    [
      [66, 96],
      [0, 84],
      [-50, -20],
    ],
    [
      [44, 62],
      [0, 122],
      [-60, -36],
    ],
    [
      [-52, -30],
      [0, 104],
      [-92, -66],
    ],
    [
      [-84, -54],
      [0, 70],
      [-70, -40],
    ],
  ];
  // Each neighbour gets a set-back top, 4 metres in from every wall and 11 high, painted before
  // the main block so that the block's front edge hides its foot. The first one's top spans 70 to
  // 92 across and 84 to 95 in height.
  for (const [x, y, z] of behind) {
    paintOffices(
      view,
      [
        [x[0] + 4, x[1] - 4],
        [y[1], y[1] + 11],
        [z[0] + 4, z[1] - 4],
      ],
      4.6,
      0.1,
      true,
    );
    paintOffices(view, [x, y, z], 4.6, 0.14);
  }
  paintTower(view);
  // This block and the next are nearer to the eye than the tower, so they follow it and overlap
  // its base.
  paintOffices(
    view,
    [
      [36, 70],
      [0, 32],
      [44, 66],
    ],
    4.6,
    0.1,
  );
  paintOffices(
    view,
    [
      [-78, -52],
      [0, 27],
      [-10, 30],
    ],
    4.6,
    0.1,
  );
  // The airship is placed in plate pixels, not through the view, so moving the camera leaves it
  // where it is. At 1.3 it is about 125 pixels long.
  drawAt(pen, [376, 196], 1.3, () => paintAirship(pen));
  return printPlate(pen, 3.6, [40, 44]);
}
