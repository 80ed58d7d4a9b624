/**
 * Draws the large bull and bear at the lower edge of the window, and the glow below them. They are drawn again only
 * when they change.
 */
import { clamp } from '../../foundation/helpers';
import type { Stage } from '../stage/painter';
import { loadPicture } from '../stage/picture';
import { createSurface, type Surface } from '../stage/surfaces';
import { type Pose, BULLS_SPRITES } from './pictures';
import type { FigureStrengths } from './strengths';

const BLUE = '47, 128, 255';
const RED = '255, 77, 94';
/** The space around a figure for its glow. */
const MARGIN = 40;
/** How far down in the picture the feet are, as a share of its height. */
const FEET = 0.86;
const SPRITES_KEPT = 8;

/**
 * The places and sizes of the two figures. `x` is a share of the window's width. `apart` applies on a day without a
 * clear trend, when both figures are visible, and `alone` applies on other days.
 */
const CAST = [
  { who: 'bull', resting: 'bullUp', glow: BLUE, alone: { x: 0.64, scale: 1 }, apart: { x: 0.76, scale: 0.62 } },
  { who: 'bear', resting: 'bearDown', glow: RED, alone: { x: 0.36, scale: 0.96 }, apart: { x: 0.25, scale: 0.6 } },
] as const;
type Role = (typeof CAST)[number];

function withGlow(image: HTMLImageElement, width: number, { who, glow }: Role, ratio: number): Surface {
  const height = (width * image.naturalHeight) / image.naturalWidth;
  const sprite = createSurface(width + 2 * MARGIN, height + 2 * MARGIN, ratio);
  const { ctx } = sprite;
  if (who === 'bull') ctx.transform(-1, 0, 0, 1, sprite.width, 0);
  ctx.shadowColor = `rgba(${glow}, 0.85)`;
  ctx.shadowBlur = 34;
  ctx.drawImage(image, MARGIN, MARGIN, width, height);
  ctx.shadowColor = 'transparent';
  ctx.drawImage(image, MARGIN, MARGIN, width, height);
  return sprite;
}

export function createFigures(stage: Stage) {
  const surface = stage.surface('', 1.5);
  const { canvas, ctx } = surface;
  canvas.id = 'bull-fig';
  const sprites = new Map<string, Surface>();
  let drawn = '';

  function forget(): void {
    drawn = '';
  }

  function onLoaded(): void {
    forget();
    stage.kick();
  }
  const pictures = new Map(Object.entries(BULLS_SPRITES).map(([pose, path]) => [pose, loadPicture(path, onLoaded)]));

  function spriteOf(pose: Pose, width: number, role: Role): Surface | null {
    const image = pictures.get(pose)?.image;
    if (!image) return null;
    const key = `${pose} ${width}`;
    const sprite = sprites.get(key) ?? withGlow(image, width, role, surface.ratio);
    sprites.set(key, sprite);
    const [oldest = ''] = sprites.keys();
    if (sprites.size > SPRITES_KEPT) sprites.delete(oldest);
    return sprite;
  }

  function drawFigure(role: Role, k: FigureStrengths): void {
    const { width, height } = stage;
    const opacity = (k[role.who] * (1 + 0.5 * k.rage) + 0.5 * k.calm) * (stage.light ? 0.34 : 0.3);
    if (opacity < 0.01) return;
    const { x, scale } = k.calm > 0.5 ? role.apart : role.alone;
    const size = Math.round(clamp(Math.min(1.05 * width, 0.66 * height), 280, 820) * scale);
    const sprite = spriteOf(k.rage > 0.5 && k[role.who] > 0.3 ? role.who : role.resting, size, role);
    if (!sprite) return;
    const top = 0.985 * height - FEET * (sprite.height - 2 * MARGIN) - MARGIN;
    ctx.globalAlpha = Math.min(1, opacity);
    ctx.drawImage(sprite.canvas, x * width - sprite.width / 2, top, sprite.width, sprite.height);
    ctx.globalAlpha = 1;
  }

  function drawGlow(k: FigureStrengths): void {
    const { width, height } = stage;
    const strength = Math.abs(k.bull - k.bear) * (0.12 + 0.1 * k.rage) * (stage.light ? 0.6 : 1);
    if (strength <= 0.005) return;
    const colour = k.bull >= k.bear ? BLUE : RED;
    const glow = ctx.createLinearGradient(0, height, 0, 0.45 * height);
    glow.addColorStop(0, `rgba(${colour}, ${strength})`);
    glow.addColorStop(1, `rgba(${colour}, 0)`);
    ctx.fillStyle = glow;
    ctx.fillRect(0, 0.45 * height, width, 0.55 * height);
  }

  /** Draws the figures and the glow, unless they look the same as before. Returns whether they were drawn. */
  function draw(k: FigureStrengths): boolean {
    const signature = [stage.light, ...Object.values(k).map((strength) => Math.round(strength / 0.02))].join();
    if (signature === drawn) return false;
    drawn = signature;
    surface.clear();
    for (const role of CAST) drawFigure(role, k);
    drawGlow(k);
    canvas.classList.toggle('rage', k.rage > 0.5);
    return true;
  }

  return { canvas, draw, forget };
}
