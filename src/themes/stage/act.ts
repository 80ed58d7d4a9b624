/**
 * Which theme is active on the page. Activating one deactivates the one before and removes everything that it has set
 * on the page's root. The painter is loaded by `import()`; until it is there, or if it fails to load, the page shows
 * its painted backdrop.
 */
import { clearMarks } from './marks';
import type { Budget, Painter, Stage } from './painter';
import { type Conditions, perform, type Performance } from './performance';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface Billing<Own extends Painter> {
  /** Absent in a theme that draws nothing. */
  painter?: { budget: Budget; load(): Promise<(stage: Stage) => Own> };
  /** Called once the painter is loaded and set up. */
  joined?(painter: Own): void;
  /** Called when the theme is deactivated. */
  left?(): void;
}

let leaveCurrent: (() => void) | undefined;

/** Returns the functions that activate and deactivate one theme and pass calls on to its painter. */
export function createAct<Own extends Painter>(options: Billing<Own>) {
  const conditions: Conditions = { reduced: false, splash: null };
  let runningPainter: Performance<Own> | undefined;
  let loading = false;

  const isOn = (): boolean => leaveCurrent === leave;

  function leave(): void {
    if (!isOn()) return;
    leaveCurrent = undefined;
    runningPainter?.end();
    runningPainter = undefined;
    clearMarks();
    options.left?.();
  }

  /**
   * Runs `call` with the painter, if it is loaded, and then draws a frame, since the call may have changed something.
   */
  function tell(call?: (painter: Own) => void): void {
    if (!runningPainter) return;
    call?.(runningPainter.painter);
    runningPainter.kick();
  }

  async function fetchPainter({ budget, load }: NonNullable<Billing<Own>['painter']>): Promise<void> {
    loading = true;
    const paint = await load().catch((error: unknown) => console.warn('theme', error));
    loading = false;
    if (!paint || !isOn()) return;
    runningPainter = perform(paint, budget, conditions);
    tell((painter) => {
      painter.resize?.();
      painter.apply?.();
      options.joined?.(painter);
      if (conditions.splash) painter.splash?.(conditions.splash);
    });
  }

  /**
   * Activates the theme. For a theme that is already active, its settings or the light or dark mode are applied anew.
   */
  function enter(motionOff = false): void {
    if (!isOn()) leaveCurrent?.();
    leaveCurrent = leave;
    conditions.reduced = motionOff || prefersReducedMotion();
    tell((painter) => painter.apply?.());
    if (options.painter && !runningPainter && !loading) void fetchPainter(options.painter);
  }

  function splash(host: HTMLElement): void {
    if (!isOn()) return;
    conditions.splash = host;
    tell((painter) => painter.splash?.(host));
  }

  function splashEnd(): void {
    if (!conditions.splash) return;
    conditions.splash = null;
    tell((painter) => painter.splashEnd?.());
  }

  const state = () => ({
    running: runningPainter?.running() ?? false,
    frames: runningPainter?.frames() ?? 0,
    reduced: conditions.reduced,
    /** Whether the painter is loaded. */
    painted: runningPainter !== undefined,
    ...runningPainter?.painter.state?.(),
  });

  return { isOn, enter, leave, tell, splash, splashEnd, state, painter: () => runningPainter?.painter };
}
