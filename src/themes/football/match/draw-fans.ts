/** Draws what happens in the stands: the wave of the fans, camera flashes, fireworks and confetti. */
import { formatColour } from '../../scene/colours';
import { fillGlow, type CanvasContext, drawAt, addColourStops, WHITE } from '../../stage/canvas';
import type { Camera } from '../camera';
import type { Fans } from './fans';

const WAVE_WIDTH = 140;

export function drawWave(pen: CanvasContext, { width, gy }: Camera, { wave }: Fans): void {
  if (wave === null) return;
  // The band's middle goes from −0.2 to 1.3 of the width. In a window 1000 wide it therefore
  // begins at −270, outside the left edge.
  const left = wave * width - WAVE_WIDTH / 2;
  pen.fillStyle = addColourStops(pen.createLinearGradient(left, 0, left + WAVE_WIDTH, 0), [
    [0, WHITE, 0],
    [0.5, WHITE, 0.16],
    [1, WHITE, 0],
  ]);
  pen.fillRect(left, 0, WAVE_WIDTH, gy - 10);
}

export function drawFlashes(pen: CanvasContext, flashes: Fans['flashes']): void {
  for (const { head } of flashes) {
    const [x, y, perMetre] = head;
    // The floor of 1.1 keeps distant flashes visible: the radius stays at 2.86 up to about 3.9
    // pixels per metre, and is 7.28 at 10.
    fillGlow(pen, x, y, 0, 2.6 * Math.max(1.1, 0.28 * perMetre), [
      [0, WHITE, 0.95],
      [0.35, WHITE, 0.5],
      [1, WHITE, 0],
    ]);
  }
}

export function drawFireworks(pen: CanvasContext, { sparks, confetti }: Fans): void {
  for (const { x, y, age, life, colours } of sparks) {
    pen.fillStyle = formatColour(colours[age < 0.3 ? 1 : 0], 1 - age / life);
    pen.fillRect(x - 1.2, y - 1.2, 2.4, 2.4);
  }
  for (const { x, y, angle, w, h, colour } of confetti) {
    // The angle also tips the paper over: a piece of height 8 shrinks from 8.6 to 0.6 and back, so
    // it stays visible edge-on.
    const seen = h * Math.abs(Math.cos(1.7 * angle)) + 0.6;
    pen.fillStyle = colour;
    drawAt(pen, x, y, angle, () => pen.fillRect(-w / 2, -seen / 2, w, seen));
  }
}
