/**
 * The interfaces between the stage and a theme's painter. A painter is loaded by `import()`, created each time its
 * theme is activated and dropped when the theme is deactivated. All that it created through `Stage` is removed for it.
 */
import type { Mood } from '../mood/moods';
import type { AnimationLoop, Motion } from './animation-loop';
import type { RootMarks } from './root-marks';
import type { LayerPosition, Surface } from './surfaces';

/**
 * `key` is the name under which the frames' cost is measured, `maxRateWhileScrolling` the highest frame rate while the
 * page scrolls.
 */
export interface FrameBudget {
  key: string;
  maxRateWhileScrolling: number;
}

/** What a painter draws on, and how it asks for frames and timers. */
export interface Stage {
  /** The size of the window in CSS pixels. */
  readonly width: number;
  readonly height: number;
  /** Whether the page is in light mode. */
  readonly light: boolean;
  /** Whether animation is off. No loop runs then, and `still` is called instead. */
  readonly reduced: boolean;
  /** The splash screen's element while it is shown. Frame rates aren't limited during that time. */
  readonly splash: HTMLElement | null;
  /** Adds a canvas that covers the window and is resized with it. `sharpest` is the highest pixel ratio. */
  surface(className: string, sharpest: number, depth?: LayerPosition): Surface;
  /** Adds an element that isn't a canvas, and makes it cover the window. */
  layer<Layer extends HTMLElement>(element: Layer, depth?: LayerPosition): Layer;
  mark(marks: RootMarks): void;
  /** Has the next frame drawn: starts the loop or, with animation off, draws the still picture. */
  kick(): void;
  /** Sets a timer that is cancelled when the theme is deactivated. Returns a function that cancels it earlier. */
  later(run: () => void, ms: number): () => void;
  /**
   * Adds a loop with a frame rate of its own. `kick` starts it together with the painter's main loop, but it stops by
   * itself when nothing moves in it.
   */
  loop(motion: Motion, budget: FrameBudget): AnimationLoop;
}

/**
 * Draws one theme. After the painter is created, `resize`, `apply` and, during a splash screen, `splash` are called in
 * this order, and then a frame is drawn.
 */
export interface Painter extends Motion {
  /** Draws a single picture, for when animation is off. */
  still(now: number): void;
  /** Called after the canvases were resized to the window, which clears them. */
  resize?(): void;
  /** Called when the settings or the light or dark mode may have changed. */
  apply?(): void;
  /**
   * Called when the user presses anywhere on the page, unless animation is off or charts cover the page. Returns
   * whether the scene reacts, so that a frame has to be drawn.
   */
  pointer?(x: number, y: number): boolean;
  splash?(host: HTMLElement): void;
  splashProgress?(share: number): void;
  splashEnd?(): void;
  /** Frees what wasn't created through the stage. */
  remove?(): void;
  /** Returns values that are added to the result of the theme's `state()`. */
  state?(): object;
}

/**
 * The mood that a theme shows now, with the theme's settings. The object changes in place, so a painter reads its
 * values when they are needed.
 */
export interface MoodState<Settings> {
  cfg(): Settings;
  readonly mood: Mood;
  /**
   * The portfolio's change today or, for a previewed or fixed mood, a change that is typical of that mood. It decides
   * how strongly the mood shows. Null if today's change isn't known.
   */
  readonly change: number | null;
  /**
   * The portfolio's change today in the display currency, as the page shows it below the total, or null if it isn't
   * known. The mood itself is chosen by the change in dollars.
   */
  readonly ret: number | null;
  /** The factor for the user's setting "animation strength": 1 for normal, 0 for off. */
  readonly power: number;
  /** Whether the user has just started or ended a preview, so that the scene should change fast. */
  readonly fast: boolean;
}

export interface MoodPainter extends Painter {
  /**
   * Called each time the mood has been determined, even if it stays the same: for example after every `apply`, with
   * every new price, and when a preview begins or ends.
   */
  show?(): void;
  /** Called after `show` when a preview begins. With `snap` the scene changes at once. */
  preview?(mood: Mood, snap: boolean): void;
}
