/** Paints the landmarks, which are described as tables of shapes. */
import { clamp } from '../../../foundation/helpers';
import { downward, hex, mix, rgb } from '../../scene/colours';
import { seeded } from '../../scene/seeded';
import { pathOf, type Pen } from '../../stage/brush';
import type { Random } from '../../stage/chance';
import type { Panorama } from '../seam';
import { facade, glowAt, type Hour, inkOf, LAMPLIGHT, lampsOn } from './light';
import type { Colour, LitWindows, Shaded, Shape, WindowGrid } from './shapes';

type Style = string | CanvasGradient;

/** The height at which gold is palest. */
const GILDED_TOP = 320;
const WINDOW_LIGHT = hex('#ffd087');

export function fillPath(pen: Pen, style: Style, outline: string): void {
  pen.fillStyle = style;
  pen.fill(pathOf(outline));
}

export function strokePath(pen: Pen, style: Style, width: number, line: string): void {
  pen.strokeStyle = style;
  pen.lineWidth = width;
  pen.stroke(pathOf(line));
}

class Painter {
  constructor(
    private readonly pen: Pen,
    private readonly hour: Hour,
    private readonly haze: number,
    private readonly random: Random,
  ) {}

  paint(shape: Shape): void {
    const { pen, hour } = this;
    pen.save();
    if ('fill' in shape) for (const outline of shape.fill) fillPath(pen, this.style(shape.paint), outline);
    else if ('windows' in shape) this.windowsGrid(shape);
    else if ('lefts' in shape) this.litWindows(shape);
    else if ('line' in shape) {
      if (shape.within) pen.clip(pathOf(shape.within));
      pen.globalAlpha *= shape.alpha ?? 1;
      strokePath(pen, this.style(shape.paint), shape.width, shape.line);
    } else {
      const lit = Math.max(hour.lit, shape.least ?? 0);
      if (lit >= 0.05) glowAt(pen, ...shape.glow, hex(shape.tint ?? '#ffcd6e'), (shape.strength ?? 0.24) * lit);
    }
    pen.restore();
  }

  private style(paint: Colour | Shaded): Style {
    const { pen, hour } = this;
    if (paint === 'ink') return rgb(inkOf(hour));
    if (paint === 'far') return rgb(mix(hour.sky[2], '#141b2b', this.haze));
    if (paint === 'gold') return this.gilding();
    if (typeof paint === 'string') return rgb(facade(hour, paint));
    const shaded = pen.createLinearGradient(paint.across[0], 0, paint.across[1], 0);
    for (const [at, colour, darker = 0] of paint.stops)
      shaded.addColorStop(at, rgb(mix(facade(hour, colour), '#000000', darker)));
    return shaded;
  }

  /** The colour of gold: pale by day, deeper as the sun sinks. */
  private gilding(): Style {
    const gold = mix('#fff0b8', '#c99a3c', 0.35 + 0.4 * clamp(-this.hour.alt / 20, 0, 1));
    return downward(
      this.pen,
      GILDED_TOP,
      0,
      [0, rgb(mix(gold, '#ffffff', 0.25))],
      [0.5, rgb(gold)],
      [1, rgb(mix(gold, '#6b4a10', 0.5))],
    );
  }

  private windowsGrid({ windows: [left, right, low, high], columns, rows, glass, frame, dim = 1 }: WindowGrid): void {
    const { pen } = this;
    const lit = this.hour.lit * dim;
    const [wide, tall] = [(right - left) / columns, (high - low) / rows];
    const dark = this.style(glass);
    const bright = rgb(WINDOW_LIGHT, 0.55 + 0.4 * lit);
    for (let cell = 0; cell < rows * columns; cell++) {
      const [x, y] = [left + ((cell % columns) + 0.3) * wide, high - (Math.floor(cell / columns) + 0.75) * tall];
      if (frame) {
        pen.fillStyle = this.style(frame);
        pen.fillRect(x - 0.6, y - 0.6, 0.4 * wide + 1.2, 0.5 * tall + 1.2);
      }
      pen.fillStyle = lampsOn(lit) && this.random() < 0.5 ? bright : dark;
      pen.fillRect(x, y, 0.4 * wide, 0.5 * tall);
    }
  }

  private litWindows({ lefts, tops, size: [wide, tall], chance }: LitWindows): void {
    if (this.hour.lit <= 0.02) return;
    this.pen.fillStyle = rgb(LAMPLIGHT, 0.75 * this.hour.lit);
    for (const left of lefts)
      for (const top of tops) if (this.random() < chance) this.pen.fillRect(left, top - tall, wide, tall);
  }
}

export interface Landmarks {
  shapes: readonly Shape[];
  /**
   * Decides which windows are lit. With the same seed it is always the same ones, so none flickers when the scene is
   * painted again.
   */
  seed: number;
  /** How dark distant things stand out against the sky. */
  haze?: number;
}

/** Runs `work` with the canvas scaled to units of the skyline. */
export function onSkyline(pen: Pen, { horizon, k, x0 }: Panorama, work: () => void): void {
  pen.save();
  pen.transform(k, 0, 0, -k, x0, horizon);
  work();
  pen.restore();
}

export function paintLandmarks(
  pen: Pen,
  panorama: Panorama,
  hour: Hour,
  { shapes, seed, haze = 0.5 }: Landmarks,
): void {
  const painter = new Painter(pen, hour, haze, seeded(seed));
  onSkyline(pen, panorama, () => {
    for (const shape of shapes) painter.paint(shape);
  });
}
