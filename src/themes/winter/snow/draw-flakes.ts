/** Draws the large flakes, and the drop that is left when one melts. */
import { clamp } from '../../../foundation/helpers';
import {
  fillDisc,
  addLine,
  drawAt,
  rgba,
  drawCentred,
  addColourStops,
  WHITE,
  type CanvasContext,
  type CanvasPicture,
} from '../../stage/canvas';
import { MELT_SECONDS, type Flake } from './flakes';

export interface FlakePictures {
  soft: CanvasPicture;
  crystals: readonly CanvasPicture[];
}

/**
 * The half circle runs from right to left through the bottom, so the first curve starts at the
 * left and climbs to the tip, 1.9 radii above the origin.
 */
function teardrop(pen: CanvasContext, radius: number, light: boolean): void {
  const [x, y] = [-0.32 * radius, -0.15 * radius];
  pen.fillStyle = addColourStops(pen.createRadialGradient(x, y, 0, 0, 0, 1.6 * radius), [
    [0, WHITE, 1],
    [0.4, light ? '140, 195, 245' : '190, 226, 255', 0.9],
    [1, light ? '50, 115, 195' : '100, 165, 235', 0.55],
  ]);
  pen.beginPath();
  pen.arc(0, 0, radius, 0, Math.PI);
  pen.quadraticCurveTo(-radius, -0.7 * radius, 0, -1.9 * radius);
  pen.quadraticCurveTo(radius, -0.7 * radius, radius, 0);
  pen.fill();
  pen.fillStyle = rgba(WHITE, 1);
  fillDisc(pen, x, y, 0.22 * radius);
}

function drawMelt(pen: CanvasContext, { x, y, size, rot, melt, run }: Flake, own: CanvasPicture, light: boolean): void {
  if (melt < MELT_SECONDS.drop) {
    // The sine makes the flake vanish quickly at first: halfway, at 0.275 seconds, `gone` is
    // already 0.71 and the flake has 43% of its size. The drop grows underneath during the same
    // time.
    const gone = Math.sin((melt / MELT_SECONDS.drop) * (Math.PI / 2));
    drawAt(pen, x, y, rot + 0.8 * gone, () => drawCentred(pen, own, 2.5 * size * (1 - 0.8 * gone), 0.95 * (1 - gone)));
  }
  const radius = clamp(0.34 * size, 1.4, 3.6) * Math.min(1, melt / 0.35);
  // Stays at 1 until the drop begins to fade; at 1.25 seconds it is 0.5.
  const left = clamp((MELT_SECONDS.gone - melt) / (MELT_SECONDS.gone - MELT_SECONDS.fades), 0, 1);
  if (radius <= 0.3 || left === 0) return;
  pen.globalAlpha = 0.9 * left;
  // The last argument stretches the drop downwards as it runs, up to 2.3 times its height.
  drawAt(
    pen,
    x,
    y + run,
    0,
    () => teardrop(pen, radius, light),
    1,
    1 + clamp(1.6 * (melt - MELT_SECONDS.drop), 0, 1.3),
  );
  // Without this reset, the trail and the flakes drawn next could inherit the drop's alpha.
  pen.globalAlpha = 1;
  if (run <= 2) return;
  pen.beginPath();
  addLine(pen, x, y, x, y + run - radius);
  pen.lineCap = 'round';
  pen.lineWidth = 0.6 * radius;
  pen.strokeStyle = rgba(light ? '60, 125, 200' : '190, 226, 255', 0.25 * left);
  pen.stroke();
}

export function drawFlakes(
  pen: CanvasContext,
  flakes: readonly Flake[],
  { soft, crystals }: FlakePictures,
  light: boolean,
): void {
  for (const flake of flakes) {
    const { state, crystal, x, y, size, rot, sway, tilt, alpha } = flake;
    // With eight crystals, 0.5 picks index 4. The soft picture also steps in when the list is
    // empty or the index falls past its end.
    const own = (crystal !== null && crystals[Math.floor(crystal * crystals.length)]) || soft;
    // Squeezes the crystal's height to suggest turning: with a `tilt` of 0.6 and a cosine of 0.5
    // it is 0.8.
    const down = state === 'lying' ? 0.45 : tilt + (1 - tilt) * Math.abs(Math.cos(0.7 * sway));
    if (state === 'melting') drawMelt(pen, flake, own, light);
    else if (own === soft) drawAt(pen, x, y, 0, () => drawCentred(pen, soft, 3.2 * size, 0.9 * alpha));
    else drawAt(pen, x, y, rot, () => drawCentred(pen, own, 2.5 * size, 0.96 * alpha), 1, down);
  }
}
