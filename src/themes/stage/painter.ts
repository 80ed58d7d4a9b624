/**
 * The interfaces between the stage and a theme's painter. A painter is loaded by `import()`, created each time its
 * theme is activated and dropped when the theme is deactivated. All that it created through `Stage` is removed for it.
 */
import type { Mood } from '../mood/moods';
import type { AnimationLoop, Motion } from './animation-loop';
import type { RootMarks } from './root-marks';
import type { LayerPosition, Surface } from './surfaces';

/**
 * `key` is the name under which the frames' cost is measured, `maxRateWhileScrolling` the highest frame rate while the page
 * scrolls.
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
  /** Adds any other element that covers the window. */
  layer<Layer extends HTMLElement>(element: Layer, depth?: LayerPosition): Layer;
  mark(marks: RootMarks): void;
  /** Has the next frame drawn: starts the loop or, with animation off, draws the still picture. */
  kick(): void;
  /** Sets a timer that is cancelled with the painter. Returns a function that cancels it earlier. */
  later(run: () => void, ms: number): () => void;
  /** Adds a loop with a frame rate of its own. It starts and stops together with the painter's main loop. */
  loop(motion: Motion, budget: FrameBudget): AnimationLoop;
}

/**
 * Draws one theme. After its creation `resize`, `apply` and, during a splash screen, `splash` are called in this order.
 * A frame is drawn after every call.
 */
export interface Painter extends Motion {
  /** Draws a single picture, for when animation is off. */
  still(now: number): void;
  /** Called after the canvases were resized to the window, which clears them. */
  resize?(): void;
  /** Called when the settings or the light or dark mode may have changed. */
  apply?(): void;
  /**
   * Called for a pointer-down anywhere on the page, but not with animation off. Returns whether something in the scene
   * has moved.
   */
  pointer?(x: number, y: number): boolean;
  splash?(host: HTMLElement): void;
  splashProgress?(share: number): void;
  splashEnd?(): void;
  /** Frees what wasn't created through the stage. */
  remove?(): void;
  /** Adds values to those of the theme's `state()`. */
  state?(): object;
}

/**
 * The mood that a theme shows now, with the theme's settings. The object changes in place, so a painter reads its
 * values when they are needed.
 */
export interface MoodState<Settings> {
  cfg(): Settings;
  readonly mood: Mood;
  /** Today's change from which the mood was chosen; it decides how strongly the mood shows. */
  readonly change: number | null;
  /**
   * Today's change in the display currency, as the page shows it below the portfolio's total. `mood` and `change`
   * follow the change in dollars.
   */
  readonly ret: number | null;
  /** The factor of the setting "animation strength"; 0 with animation off. */
  readonly power: number;
  /** Whether a preview has just begun or ended, so that the scene changes fast. */
  readonly fast: boolean;
}

export interface MoodPainter extends Painter {
  /** Called when the mood was decided: after every `apply` and with every new price. */
  show?(): void;
  /** Called after `show` when a preview begins. With `snap` the scene changes at once. */
  preview?(mood: Mood, snap: boolean): void;
}
