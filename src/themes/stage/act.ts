/**
 * A theme's turn on the page. One theme has it at a time: the one before leaves, with all its marks, before the next enters.
 * The painter comes late, by `import()`; until then, and if it never comes, the painted ground shows.
 */
import { clearMarks } from './marks';
import type { Budget, Painter, Stage } from './painter';
import { type Conditions, perform, type Performance } from './performance';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface Billing<Own extends Painter> {
  /** Absent in a theme that draws nothing. */
  painter?: { budget: Budget; load(): Promise<(stage: Stage) => Own> };
  /** The painter has come and is set up. */
  joined?(painter: Own): void;
  left?(): void;
}

let leaveCurrent: (() => void) | undefined;

export function createAct<Own extends Painter>(billing: Billing<Own>) {
  const conditions: Conditions = { reduced: false, splash: null };
  let playing: Performance<Own> | undefined;
  let loading = false;

  const isOn = (): boolean => leaveCurrent === leave;

  function leave(): void {
    if (!isOn()) return;
    leaveCurrent = undefined;
    playing?.end();
    playing = undefined;
    clearMarks();
    billing.left?.();
  }

  /** Calls the painter, if it is there, and has what it changed drawn. */
  function tell(call?: (painter: Own) => void): void {
    if (!playing) return;
    call?.(playing.painter);
    playing.kick();
  }

  async function fetchPainter({ budget, load }: NonNullable<Billing<Own>['painter']>): Promise<void> {
    loading = true;
    const paint = await load().catch((error: unknown) => console.warn('theme', error));
    loading = false;
    if (!paint || !isOn()) return;
    playing = perform(paint, budget, conditions);
    tell((painter) => {
      painter.resize?.();
      painter.apply?.();
      billing.joined?.(painter);
      if (conditions.splash) painter.splash?.(conditions.splash);
    });
  }

  /** Also for a theme that is on already, whose settings or look have changed. */
  function enter(motionOff = false): void {
    if (!isOn()) leaveCurrent?.();
    leaveCurrent = leave;
    conditions.reduced = motionOff || prefersReducedMotion();
    tell((painter) => painter.apply?.());
    if (billing.painter && !playing && !loading) void fetchPainter(billing.painter);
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
    running: playing?.running() ?? false,
    frames: playing?.frames() ?? 0,
    reduced: conditions.reduced,
    /** The painter has come. */
    painted: playing !== undefined,
    ...playing?.painter.state?.(),
  });

  return { isOn, enter, leave, tell, splash, splashEnd, state, painter: () => playing?.painter };
}
