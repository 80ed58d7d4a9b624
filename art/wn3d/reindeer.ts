// A reindeer in the air, facing right, with the middle of its body at the origin.
import { flat, group, line, marked, placed, puff, raised, turned, wire, type Layer } from '../brush/enamel';
import { GOLD } from '../brush/glazes';
import { circle, oval, taper, toward, type Point } from '../brush/outlines';
import { eye } from '../brush/trimmings';

const [COAT, FAR_COAT, RUFF, HARNESS] = ['#b8773f', '#7d4a28', '#fff3e0', '#dc2438'];

/** The directions of a leg's three bones in four phases of the gallop; 90 is down. */
const FORE = [
  [18, 6, 24],
  [58, 62, 80],
  [92, 160, 185],
  [22, 112, 150],
];
/**
 * Row by row the counterpart of `FORE`: `legs` takes the same phase from both.
 */
const HIND = [
  [128, 172, 160],
  [92, 165, 128],
  [42, 128, 70],
  [82, 140, 108],
];

/**
 * Chains tapered bones from `root`, each starting where the previous one ended. `girth` needs one
 * entry more than `directions`, because a bone narrows from its own entry to the next one; that
 * way two neighbours have equal width at their joint.
 */
function leg(root: Point, directions: number[], bones: number[], girth: number[], coat: string): Layer {
  let joint = root;
  let outline = '';
  directions.forEach((direction, at) => {
    const next = toward(joint, direction, bones[at] ?? 0);
    outline += taper(joint, girth[at] ?? 0, next, girth[at + 1] ?? 0);
    joint = next;
  });
  // After the loop `joint` is the end of the last bone, so the hoof extends the leg in the
  // direction of the third one.
  return group(flat(outline, coat), flat(taper(joint, 2.3, toward(joint, directions[2] ?? 0, 3.4), 2.7), '#54382e'));
}

/**
 * `lag` is added to every direction, in degrees. The far legs get 20, so they don't hide exactly
 * behind the near ones.
 */
function legs(frame: number, lag: number, coat: string): Layer {
  // The remainder lets callers pass any growing number: `team` passes 3 + 2 = 5 for the front
  // animal in frame 3, which is phase 1.
  const at = (cycle: number[][]): number[] => (cycle[frame % 4] ?? []).map((direction) => direction + lag);
  return group(
    leg([21, 5], at(FORE), [19, 14, 3], [7.5, 3.2, 2.1, 2.2], coat),
    leg([-22, 0], at(HIND), [18, 14, 12], [11.5, 5, 2.6, 2], coat),
  );
}

const ANTLER = 'M39-39C33-46 26-52 27-66M36-43Q43-47 44-54M30-50Q37-55 37-63M28-55Q20-56 17-63';

export function reindeer(frame: number): Layer {
  const body = group(
    marked(
      `M-33-4C-32-15-18-15-6-13 6-12 14-14 20-20 26-26 28-36 36-39 44-42 50-36 58-32 63-29 61-23 56-23L45-22C41-14 40-2
       33 8 26 17 12 15 0 13-12 11-32 14-33-4z`,
      COAT,
      flat('M-14 14Q2 4 22 11V20H-14z', RUFF, 0.85),
      flat('M62-26 46-26Q36-24 33-16l3-1-6 9 4-1-4 10 4-1-1 10H62z', RUFF),
    ),
    legs(frame, 0, COAT),
  );
  // Later layers cover earlier ones, so the far legs and the far antler come before the body, and
  // the harness and the face after it. The first argument tilts the whole animal by phase.
  return turned(
    [-6, 0, 3, -4][frame % 4] ?? 0,
    0,
    0,
    raised(legs(frame, 20, FAR_COAT), 1, 0.2),
    placed(6, 1, 1, wire(ANTLER, 2.6, '#c9a878')),
    puff('M-30-7Q-41-10-41-20-32-19-27-11z', RUFF, 0.2),
    raised(body, 1.2, 0.35),
    wire(ANTLER, 3, '#f7e3bd'),
    puff('M37-35Q28-42 21-38 26-31 36-31z', COAT, 0.3),
    puff('M-8-13.5Q2-12 11-15L12 0Q2 5-8 1z', HARNESS, 0.4),
    line('M-7-1Q2 3 11-2', 1.4, '#ffd75e'),
    wire('M21-21Q27-9 39-7', 4, HARNESS),
    puff(circle(26, -12, 2.5) + circle(34, -5.5, 3), GOLD),
    eye(46, -32, 1.9),
    puff(oval(59.5, -28.5, 3, 2.7), '#54302c'),
  );
}
