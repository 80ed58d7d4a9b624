/** Paints the landmarks, which are described as tables of shapes. */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient, parseHexColour, mixColours, formatColour } from '../../scene/colours';
import { createSeededRandom } from '../../scene/seeded-random';
import { createPath, type CanvasContext } from '../../stage/canvas';
import type { Random } from '../../stage/random';
import type { Panorama } from '../drawn-city';
import { getFacadeColour, drawGlow, type HourLight, getSilhouetteColour, LAMPLIGHT, isLampTime } from './light';
import type { Colour, LitWindows, Shaded, Shape, WindowGrid } from './shapes';

type Style = string | CanvasGradient;

/** The height at which the gradient of gilded parts is palest, in units of the skyline. */
const GILDED_TOP = 320;
const WINDOW_LIGHT = parseHexColour('#ffd087');

export function fillPath(pen: CanvasContext, style: Style, outline: string): void {
  pen.fillStyle = style;
  pen.fill(createPath(outline));
}

export function strokePath(pen: CanvasContext, style: Style, width: number, line: string): void {
  pen.strokeStyle = style;
  pen.lineWidth = width;
  pen.stroke(createPath(line));
}

class Painter {
  constructor(
    private readonly pen: CanvasContext,
    private readonly hour: HourLight,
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
      if (shape.within) pen.clip(createPath(shape.within));
      pen.globalAlpha *= shape.alpha ?? 1;
      strokePath(pen, this.style(shape.paint), shape.width, shape.line);
    } else {
      const lit = Math.max(hour.lit, shape.least ?? 0);
      if (lit >= 0.05)
        drawGlow(pen, ...shape.glow, parseHexColour(shape.tint ?? '#ffcd6e'), (shape.strength ?? 0.24) * lit);
    }
    pen.restore();
  }

  private style(paint: Colour | Shaded): Style {
    const { pen, hour } = this;
    if (paint === 'ink') return formatColour(getSilhouetteColour(hour));
    if (paint === 'far') return formatColour(mixColours(hour.sky[2], '#141b2b', this.haze));
    if (paint === 'gold') return this.gilding();
    if (typeof paint === 'string') return formatColour(getFacadeColour(hour, paint));
    const shaded = pen.createLinearGradient(paint.across[0], 0, paint.across[1], 0);
    for (const [at, colour, darker = 0] of paint.stops)
      shaded.addColorStop(at, formatColour(mixColours(getFacadeColour(hour, colour), '#000000', darker)));
    return shaded;
  }

  /**
   * Returns the gradient for gilded parts, which is palest at the top. Its colour gets deeper as the sun sinks below
   * the horizon.
   */
  private gilding(): Style {
    const gold = mixColours('#fff0b8', '#c99a3c', 0.35 + 0.4 * clamp(-this.hour.alt / 20, 0, 1));
    return createDownwardGradient(
      this.pen,
      GILDED_TOP,
      0,
      [0, formatColour(mixColours(gold, '#ffffff', 0.25))],
      [0.5, formatColour(gold)],
      [1, formatColour(mixColours(gold, '#6b4a10', 0.5))],
    );
  }

  private windowsGrid({ windows: [left, right, low, high], columns, rows, glass, frame, dim = 1 }: WindowGrid): void {
    const { pen } = this;
    const lit = this.hour.lit * dim;
    const [wide, tall] = [(right - left) / columns, (high - low) / rows];
    const dark = this.style(glass);
    const bright = formatColour(WINDOW_LIGHT, 0.55 + 0.4 * lit);
    for (let cell = 0; cell < rows * columns; cell++) {
      const [x, y] = [left + ((cell % columns) + 0.3) * wide, high - (Math.floor(cell / columns) + 0.75) * tall];
      if (frame) {
        pen.fillStyle = this.style(frame);
        pen.fillRect(x - 0.6, y - 0.6, 0.4 * wide + 1.2, 0.5 * tall + 1.2);
      }
      pen.fillStyle = isLampTime(lit) && this.random() < 0.5 ? bright : dark;
      pen.fillRect(x, y, 0.4 * wide, 0.5 * tall);
    }
  }

  private litWindows({ lefts, tops, size: [wide, tall], chance }: LitWindows): void {
    if (this.hour.lit <= 0.02) return;
    this.pen.fillStyle = formatColour(LAMPLIGHT, 0.75 * this.hour.lit);
    for (const left of lefts)
      for (const top of tops) if (this.random() < chance) this.pen.fillRect(left, top - tall, wide, tall);
  }
}

export interface Landmarks {
  shapes: readonly Shape[];
  /**
   * The seed for choosing which windows are lit. The same seed always chooses the same windows, so that none flickers
   * when the scene is painted again.
   */
  seed: number;
  /** How dark distant buildings are, from 0, the colour of the sky behind them, to 1, almost black. */
  haze?: number;
}

/**
 * Runs `work` while the canvas's coordinates are in units of the skyline, with heights counted upwards from the
 * horizon.
 */
export function runInSkylineUnits(pen: CanvasContext, { horizon, k, x0 }: Panorama, work: () => void): void {
  pen.save();
  pen.transform(k, 0, 0, -k, x0, horizon);
  work();
  pen.restore();
}

export function paintLandmarks(
  pen: CanvasContext,
  panorama: Panorama,
  hour: HourLight,
  { shapes, seed, haze = 0.5 }: Landmarks,
): void {
  const painter = new Painter(pen, hour, haze, createSeededRandom(seed));
  runInSkylineUnits(pen, panorama, () => {
    for (const shape of shapes) painter.paint(shape);
  });
}
