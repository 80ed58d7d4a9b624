/** The layers of a living theme: they cover the window, over the painted ground or over the page. */
import './stage.css';

export interface Surface {
  canvas: HTMLCanvasElement;
  /** Draws in layout pixels. */
  ctx: CanvasRenderingContext2D;
  /** Device pixels for a layout pixel. */
  ratio: number;
  width: number;
  height: number;
  clear(): void;
  /** Takes another size, which wipes it. */
  resize(width: number, height: number): void;
}

/** A canvas that stands nowhere yet: a sprite, a baked picture. `sharpest` caps the device's pixel ratio. */
export function createSurface(width: number, height: number, sharpest = 1): Surface {
  const canvas = document.createElement('canvas');
  const ctx = canvas.getContext('2d');
  if (!ctx) throw new Error('no drawing surface');
  const surface: Surface = {
    canvas,
    ctx,
    ratio: 1,
    width,
    height,
    clear: () => ctx.clearRect(0, 0, surface.width + 1, surface.height + 1),
    resize(wide, high) {
      const ratio = Math.min(devicePixelRatio || 1, sharpest);
      Object.assign(surface, { ratio, width: wide, height: high });
      canvas.width = Math.max(1, Math.round(wide * ratio));
      canvas.height = Math.max(1, Math.round(high * ratio));
      ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
    },
  };
  surface.resize(width, height);
  return surface;
}

/** "back": between the ground and the page, each over the one before. "front": over the page and its bars, under every sheet. */
export type Depth = 'back' | 'front';

export function placeLayer(element: HTMLElement, depth: Depth): void {
  element.setAttribute('aria-hidden', 'true');
  const under = [...document.querySelectorAll('.bg-fx, .fx-layer[data-depth="back"]')].at(-1);
  element.classList.add('fx-layer');
  element.dataset['depth'] = depth;
  if (depth === 'front') document.body.append(element);
  else if (under) under.after(element);
  else document.body.prepend(element);
}
