/**
 * What a theme's painter is given, and what it hands in. A painter comes by `import()`, is made each time its skin comes
 * on screen and is dropped when it leaves. Whatever it made through the `Stage` is taken away for it.
 */
import type { Mood } from '../mood/moods';
import type { Loop, Motion } from './loop';
import type { Marks } from './marks';
import type { Depth, Surface } from './surfaces';

/** Under which name the frames' cost is counted, and the most frames a second while the page scrolls. */
export interface Budget {
  key: string;
  scrollCap: number;
}

export interface Stage {
  /** The window, in layout pixels. */
  readonly width: number;
  readonly height: number;
  readonly light: boolean;
  /** Motion is off: no loop runs, and `still` is called instead. */
  readonly reduced: boolean;
  /** The splash's element while it shows. Frames then pass no gate. */
  readonly splash: HTMLElement | null;
  /** A canvas over the whole window, sized with it. `sharpest` caps the pixel ratio. */
  surface(className: string, sharpest: number, depth?: Depth): Surface;
  /** Any other element over the whole window. */
  layer<Layer extends HTMLElement>(element: Layer, depth?: Depth): Layer;
  mark(marks: Marks): void;
  /** Something is to be drawn: starts the loop, or with motion off draws the still picture. */
  kick(): void;
  /** A timer that ends with the painter; answers how to call it off. */
  later(run: () => void, ms: number): () => void;
  /** A further loop at a pace of its own, kicked and stopped with the painter's. */
  loop(motion: Motion, budget: Budget): Loop;
}

/** A new painter hears `resize`, `apply` and, during a splash, `splash`, in this order. After every call the stage is kicked. */
export interface Painter extends Motion {
  /** One settled picture, for motion off. */
  still(now: number): void;
  /** The surfaces have the window's size and are empty. */
  resize?(): void;
  /** The settings, or the light or dark look, may have changed. */
  apply?(): void;
  /** A pointer went down anywhere; answers whether that moved something. Not with motion off. */
  pointer?(x: number, y: number): boolean;
  splash?(host: HTMLElement): void;
  splashProgress?(share: number): void;
  splashEnd?(): void;
  /** Frees what wasn't made through the stage. */
  remove?(): void;
  /** Joins the theme's `state()`. */
  state?(): object;
}

/** What a theme with a mood plays now; read it when needed, it changes in place. */
export interface Cue<Settings> {
  cfg(): Settings;
  readonly mood: Mood;
  /** The day's change that the strengths follow. */
  readonly change: number | null;
  /** The portfolio's own change for the day as it stands under the total, whatever mood is played: that follows dollars. */
  readonly ret: number | null;
  /** The factor of the setting `power`: 0 with motion switched off. */
  readonly power: number;
  /** A preview has just begun or ended: blend fast. */
  readonly fast: boolean;
}

export interface MoodPainter extends Painter {
  /** The mood was decided: after every `apply` and on every live view. */
  show?(): void;
  /** After `show`, when a preview begins. With `snap` the strengths take their targets at once. */
  preview?(mood: Mood, snap: boolean): void;
}
