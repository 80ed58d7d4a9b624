/** The sun follows the mood, not the hour: a good day has it at night too. The hour only says where it stands. */
import { clamp } from '../../../foundation/helpers';
import { glow, shining, stopped } from '../../sky/brush';
import type { Frame, Scene } from '../scene';
import { polygon } from './strokes';

const FAINTEST = 0.03;

function sunAt({ wall, width, horizon, solar, alt, drawn }: Scene): [x: number, y: number] {
  if (wall === 'yard') return [0.62 * width, drawn ? 0.35 * horizon : Math.max(18, 0.42 * horizon)];
  const sunk = clamp((12 - Math.max(0, alt)) / 14, 0, 1);
  return [width * clamp(0.18 + ((solar - 6) / 14) * 0.7, 0.12, 0.88), horizon * (0.18 + 0.5 * sunk)];
}

/** Its glow fills the window, which is too much for every frame: it is baked. */
export function paintSun(scene: Scene): void {
  const { back, width, height, weather } = scene;
  const { sun } = weather;
  if (sun <= FAINTEST) return;
  const [x, y] = sunAt(scene);
  glow(back.ctx, x, y, 0, 0.7 * Math.max(width, height), [
    [0, '255, 226, 150', 0.5 * sun],
    [0.2, '255, 190, 110', 0.16 * sun],
    [1, '255, 170, 90', 0],
  ]);
  glow(back.ctx, x, y, 0, 34, [
    [0, '255, 246, 214', 0.95 * sun],
    [0.45, '255, 214, 120', 0.6 * sun],
    [1, '255, 180, 80', 0],
  ]);
}

export function drawRays({ pen, scene, cur: { sun }, t }: Frame): void {
  if (sun <= FAINTEST || scene.weather.sun <= FAINTEST) return;
  const [x, y] = sunAt(scene);
  const length = Math.hypot(scene.width, scene.height);
  const toward = (angle: number): [number, number] => [x + length * Math.cos(angle), y + length * Math.sin(angle)];
  shining(pen, scene.light, () => {
    for (let beam = 0; beam < 6; beam++) {
      const angle = 0.55 * Math.PI + 0.16 * beam + 0.02 * Math.sin(0.12 * t + beam);
      const half = 0.025 + 0.012 * Math.sin(2.3 * beam);
      const light = stopped(pen.createLinearGradient(x, y, ...toward(angle)), [
        [0, '255, 215, 140', 0.13 * sun * (0.6 + 0.4 * Math.sin(0.4 * t + beam))],
        [1, '255, 200, 120', 0],
      ]);
      polygon(pen, light, x, y, ...toward(angle - half), ...toward(angle + half));
    }
  });
}
