/**
 * Which theme is active on the page. Activating one deactivates the one before and removes everything that it has set
 * on the page's root. The painter is loaded by `import()`; until it is there, or if it fails to load, the page shows
 * its painted backdrop.
 */
import { clearRootMarks } from './root-marks';
import type { FrameBudget, Painter, Stage } from './painter';
import { type PainterConditions, startPainter, type RunningPainter } from './running-painter';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface ThemeActivationOptions<Own extends Painter> {
  /** Absent in a theme that draws nothing. */
  painter?: { budget: FrameBudget; load(): Promise<(stage: Stage) => Own> };
  /** Called once the painter is loaded and set up. */
  onPainterReady?(painter: Own): void;
  /** Called when the theme is deactivated. */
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
   * Activates the theme. For a theme that is already active, its settings or the light or dark mode are applied anew.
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
