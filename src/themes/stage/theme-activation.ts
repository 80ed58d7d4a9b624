/**
 * Activates and deactivates animated themes, of which at most one is active. Deactivating a theme also removes what it
 * has set on the page's root through `setRootMarks`. The painter, which draws the theme's animation, is loaded by
 * `import()`. Until it is loaded, or if it fails to load, the page shows its static backdrop.
 */
import { clearRootMarks } from './root-marks';
import type { FrameBudget, Painter, Stage } from './painter';
import { type PainterConditions, startPainter, type RunningPainter } from './running-painter';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface ThemeActivationOptions<Own extends Painter> {
  /** Absent in a theme that draws nothing. */
  painter?: { budget: FrameBudget; load(): Promise<(stage: Stage) => Own> };
  /** Called after the painter has been loaded and started, which happens each time the theme is activated. */
  onPainterReady?(painter: Own): void;
  onDeactivated?(): void;
}

let deactivateCurrentTheme: (() => void) | undefined;

/** Returns the functions that activate and deactivate one theme and pass calls on to its painter. */
export function createThemeActivation<Own extends Painter>(options: ThemeActivationOptions<Own>) {
  const conditions: PainterConditions = { reduced: false, splash: null };
  let runningPainter: RunningPainter<Own> | undefined;
  let loading = false;

  const isOn = (): boolean => deactivateCurrentTheme === leave;

  function leave(): void {
    if (!isOn()) return;
    deactivateCurrentTheme = undefined;
    runningPainter?.end();
    runningPainter = undefined;
    clearRootMarks();
    options.onDeactivated?.();
  }

  /**
   * Runs `call` with the painter, if it is loaded, and then draws a frame, since the call may have changed something.
   */
  function callPainter(call?: (painter: Own) => void): void {
    if (!runningPainter) return;
    call?.(runningPainter.painter);
    runningPainter.kick();
  }

  async function fetchPainter({ budget, load }: NonNullable<ThemeActivationOptions<Own>['painter']>): Promise<void> {
    loading = true;
    const paint = await load().catch((error: unknown) => console.warn('theme', error));
    loading = false;
    if (!paint || !isOn()) return;
    runningPainter = startPainter(paint, budget, conditions);
    callPainter((painter) => {
      painter.resize?.();
      painter.apply?.();
      options.onPainterReady?.(painter);
      if (conditions.splash) painter.splash?.(conditions.splash);
    });
  }

  /**
   * Activates the theme. If it is already active, its painter applies the settings and the light or dark mode again.
   * `motionOff` switches the animation off.
   */
  function enter(motionOff = false): void {
    if (!isOn()) deactivateCurrentTheme?.();
    deactivateCurrentTheme = leave;
    conditions.reduced = motionOff || prefersReducedMotion();
    callPainter((painter) => painter.apply?.());
    if (options.painter && !runningPainter && !loading) void fetchPainter(options.painter);
  }

  function splash(host: HTMLElement): void {
    if (!isOn()) return;
    conditions.splash = host;
    callPainter((painter) => painter.splash?.(host));
  }

  function splashEnd(): void {
    if (!conditions.splash) return;
    conditions.splash = null;
    callPainter((painter) => painter.splashEnd?.());
  }

  const state = () => ({
    running: runningPainter?.running() ?? false,
    frames: runningPainter?.frames() ?? 0,
    reduced: conditions.reduced,
    /** Whether the painter is loaded. */
    painted: runningPainter !== undefined,
    ...runningPainter?.painter.state?.(),
  });

  return { isOn, enter, leave, callPainter, splash, splashEnd, state, painter: () => runningPainter?.painter };
}
