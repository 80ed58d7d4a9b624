/** The setup, which leads a new user from an empty diary to a configured portfolio. */
import { app } from '../../app/app';
import { isEmpty } from '../../app/empty';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { hasWebCrypto } from '../../foundation/network/web-crypto';
import { QZ } from '../../foundation/qz';
import { SetupOverlay } from './setup-overlay';
import { checkServer, hasDiaryData } from './steps/entrance';
import { TEMPLATES } from './templates';
import { type StepId, STEPS } from './wizard';

/** The pause before the tour of the app starts, in milliseconds. */
const TOUR_MS = 700;

let layer: SetupOverlay | null = null;

function switchedOn(name: 'QZ_NO_START' | 'QZ_NO_TOUR'): boolean {
  return Boolean((globalThis as Record<string, unknown>)[name]);
}

/** Whether the diary is new and empty, so that the setup should open. */
function needed(): boolean {
  const doc = engine.get();
  return doc?.settings.setup === 'new' && doc.assets.length === 0 && isEmpty(doc);
}

/**
 * Whether the setup begins with signing in or importing a backup. The step is left out if the app has no server, the
 * user is already signed in, or the browser can't encrypt.
 */
function needStart(): boolean {
  return Boolean(QZ.server?.enabled() && !QZ.server.signedIn() && hasWebCrypto() && !switchedOn('QZ_NO_START'));
}

function open(step?: StepId, { noSkip: hidesSkip = false } = {}): void {
  if (layer) return;
  layer = new SetupOverlay(step ?? (needStart() ? 'start' : 'hello'), hidesSkip, close);
  if (layer.wizard.step === 'start') checkServer(layer.wizard);
}

function close(): void {
  if (!layer) return;
  layer.leave();
  layer = null;
  const { settings } = requireOpenDiary();
  settings.setup = 'done';
  app.renderShell();
  void app.afterDataChange();
  app.go('overview', { noHash: true });
  if (!settings.tourDone && !switchedOn('QZ_NO_TOUR')) setTimeout(() => QZ.tour?.start(), TOUR_MS);
}

/**
 * Handles the device's back button. Returns whether the setup is open, so that the button never closes the app during
 * setup.
 */
function back(): boolean {
  layer?.wizard.back();
  return layer !== null;
}

function redraw(): void {
  layer?.draw();
}

QZ.on('data:changed', () => {
  if (layer?.wizard.isBeforeFirstStep) {
    layer.wizard.resetRows();
    if (hasDiaryData()) close();
  }
  redraw();
});

export const setup = {
  STEPS,
  TEMPLATES,
  needed,
  needStart,
  open,
  close,
  back,
  /**
   * Returns how often "back" can be pressed during setup. The layer itself counts as one, because it stays open at its
   * first step.
   */
  stepsBack: (): number => (layer ? 1 + layer.wizard.previousSteps.length : 0),
  redraw,
  isOpen: (): boolean => layer !== null,
};
QZ.setup = setup;
