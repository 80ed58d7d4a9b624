/** Draws a flash of lightning. Its shape is computed from a seed, so that it stays the same in every frame. */
import { addLine, type CanvasContext, rgba, drawAsLight } from '../stage/canvas';
import { createSeededRandom } from './seeded-random';

export interface BoltKind {
  /**
   * In pixels: `swing` is the width of the range in which each step of the main line moves sideways, and `reach` is the
   * most that each of a branch's three segments extends sideways.
   */
  swing: number;
  reach: number;
  /** This number is added to the lightning's seed to get the seed of its branches. */
  branchSeed: number;
  /** The opacity of the glow at full brightness, and the width of the bright line. */
  halo: number;
  core: number;
}

export interface Strike {
  seed: number;
  /** The window's width, and the y at which the lightning ends. */
  width: number;
  end: number;
  flash: number;
}

const STEPS = 9;
/** The steps of the main line at which a branch begins, each with the branch's direction: -1 is left, 1 is right. */
const BRANCHES = new Map([
  [3, -1],
  [5, 1],
]);

function trace(pen: CanvasContext, { swing, reach, branchSeed }: BoltKind, { seed, width, end }: Strike): void {
  const [trunk, twigs] = [createSeededRandom(seed), createSeededRandom(seed + branchSeed)];
  let x = width * (0.15 + 0.7 * trunk());
  const points = [x, 0];
  pen.beginPath();
  for (let step = 1; step <= STEPS; step++) {
    x += (trunk() - 0.5) * swing;
    const y = (step * end) / STEPS;
    points.push(x, y);
    const side = BRANCHES.get(step);
    if (!side) continue;
    let tip = x;
    addLine(
      pen,
      x,
      y,
      ...[1, 2, 3].flatMap((n) => [(tip += side * (0.3 + 0.7 * twigs()) * reach), y + (n * end) / 12]),
    );
  }
  addLine(pen, ...points);
}

export function drawBolt(pen: CanvasContext, kind: BoltKind, strike: Strike): void {
  drawAsLight(pen, false, () => {
    trace(pen, kind, strike);
    pen.lineCap = pen.lineJoin = 'round';
    pen.lineWidth = 7;
    pen.strokeStyle = rgba('160, 180, 255', kind.halo * strike.flash);
    pen.stroke();
    pen.lineWidth = kind.core;
    pen.strokeStyle = rgba('250, 252, 255', strike.flash);
    pen.stroke();
  });
}
