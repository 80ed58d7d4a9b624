// The open drawbridge: its two raised leaves against the bright sky, with the fortress between them.
import { drawAt, fillOutline } from '../../brush/strokes';
import { fillDisc, createGradient, LINE, fillRectangle, strokeLine, fillPolygon, type Ground } from '../ground';
import { LAMP } from './bank';

const ironOf = ({ by }: Ground): string => by('#070d17', '#5d6a72');

/**
 * Does nothing by day, so callers need no check of their own. The halo fades to nothing exactly at
 * `reach`, which is also the radius of its disc, so it has no visible rim.
 */
function paintLamp({ pen, night }: Ground, x: number, y: number, reach: number): void {
  if (!night) return;
  fillDisc(pen, x, y, 1.8, LAMP);
  const halo = pen.createRadialGradient(x, y, 0, x, y, reach);
  halo.addColorStop(0, 'rgba(255,214,140,.39)');
  halo.addColorStop(1, 'rgba(255,214,140,0)');
  fillDisc(pen, x, y, reach, halo);
}

function paintSpan(scene: Ground, left: number, right: number): void {
  const { pen, by } = scene;
  // The underside is a shallow arch: the span is 10 units deep at its ends and 6 in the middle.
  fillOutline(pen, `M${left} 538H${right}V548Q${(left + right) / 2} 540 ${left} 548`, ironOf(scene));
  strokeLine(pen, `M${left} 537.5H${right}`, 1, by('rgba(255,214,150,.5)', 'rgba(255,255,255,.5)'));
  for (let x = left + 14; x < right; x += 34) {
    fillRectangle(pen, x - 0.6, LINE - 36, 1.2, 14, ironOf(scene));
    paintLamp(scene, x, LINE - 37, 12);
  }
}

function paintPier({ pen, by }: Ground, left: number, width: number): void {
  const granite = createGradient(pen, [0, 534], [0, 574], by('0 #10161f, 1 #1b1c20', '0 #7a8286, 1 #9a9a92'));
  fillOutline(pen, `M${left} 534h${width}l5 40H${left - 5}z`, granite);
}

function paintLeaf(scene: Ground, hinge: number, direction: number): void {
  const { pen, by } = scene;
  drawAt(pen, [hinge, LINE - 20], direction, () => {
    // From here on x runs along the leaf, with the hinge at 0. The turn of 0.96 radians, about
    // 55°, puts the tip of the left leaf some 86 units to the right of its hinge and 123 above it.
    // The lamps below tilt with it.
    pen.rotate(-0.96);
    fillPolygon(pen, '-8,-4 150,-1.5 150,2.5 60,9 0,15 -8,15', ironOf(scene));
    strokeLine(pen, 'M0-4 150-1.5', 1.1, by('rgba(255,214,150,.62)', 'rgba(255,255,255,.55)'));
    for (let along = 16; along < 144; along += 26) {
      strokeLine(pen, `M${along} -3v-10`, 1.2, ironOf(scene));
      paintLamp(scene, along, -13, 11);
    }
  });
}

export function paintBridge(scene: Ground): void {
  paintSpan(scene, 640, 772);
  paintSpan(scene, 990, 1130);
  paintSpan(scene, 1130, 1262);
  // The piers come after the spans to cover their ends and the joint at 1130. The gap from 772 to
  // 990 stays open for the leaves.
  for (const left of [760, 982]) paintPier(scene, left, 20);
  for (const left of [628, 1122]) paintPier(scene, left, 16);
  paintLeaf(scene, 774, 1);
  paintLeaf(scene, 988, -1);
}
