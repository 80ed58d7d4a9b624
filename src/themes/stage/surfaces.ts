/** The canvases of animated themes, and the layers that cover the whole window behind or in front of the page. */
import './stage.css';

export interface Surface {
  canvas: HTMLCanvasElement;
  /** The canvas's drawing context. Its units are CSS pixels, whatever the device's pixel ratio is. */
  ctx: CanvasRenderingContext2D;
  /** Device pixels per CSS pixel. */
  ratio: number;
  width: number;
  height: number;
  clear(): void;
  /** Changes the size, which clears the canvas. */
  resize(width: number, height: number): void;
}

/**
 * Creates a canvas that isn't on the page yet, for example for a sprite. The canvas gets as many pixels per CSS pixel
 * as the screen has, but at most `sharpest`.
 */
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

/**
 * Where a layer lies. "back" is behind the page's content, in front of the backdrop and of "back" layers that were
 * added before. "front" is in front of the page and its bars, but behind every sheet.
 */
export type LayerPosition = 'back' | 'front';

/** Adds the element to the page as a layer that covers the whole window and lets clicks through. */
export function placeLayer(element: HTMLElement, depth: LayerPosition): void {
  element.setAttribute('aria-hidden', 'true');
  const under = [...document.querySelectorAll('.bg-fx, .fx-layer[data-depth="back"]')].at(-1);
  element.classList.add('fx-layer');
  element.dataset['depth'] = depth;
  if (depth === 'front') document.body.append(element);
  else if (under) under.after(element);
  else document.body.prepend(element);
}
