/** The setup, which leads a new user from an empty diary to a configured portfolio. */
import { app } from '../../app/app';
import { isDiaryEmptyExceptNotes } from '../../app/is-diary-empty';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { hasWebCrypto } from '../../foundation/network/web-crypto';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { SetupOverlay } from './setup-overlay';
import { checkServerForStartStep, hasDiaryData } from './steps/start-step';
import { PORTFOLIO_TEMPLATES } from './portfolio-templates';
import { type SetupStepId, SETUP_STEPS } from './setup-wizard';

/** The pause before the tour of the app starts, in milliseconds. */
const TOUR_DELAY = 700;

let overlay: SetupOverlay | null = null;

function hasGlobalFlag(name: 'QZ_NO_START' | 'QZ_NO_TOUR'): boolean {
  return Boolean((globalThis as Record<string, unknown>)[name]);
}

/** Whether the diary is new and empty, so that the setup should open. */
function needed(): boolean {
  const doc = engine.get();
  return doc?.settings.setup === 'new' && doc.assets.length === 0 && isDiaryEmptyExceptNotes(doc);
}

/**
 * Whether the setup begins with signing in or importing a backup. The step is left out if the app has no server, the
 * user is already signed in, or the browser can't encrypt.
 */
function needStart(): boolean {
  return Boolean(QZ.server?.enabled() && !QZ.server.signedIn() && hasWebCrypto() && !hasGlobalFlag('QZ_NO_START'));
}

/**
 * Opens the setup, by default at its first step. Does nothing if it is already open. `noSkip` hides the button that
 * skips the setup.
 */
function open(step?: SetupStepId, { noSkip: hidesSkip = false } = {}): void {
  if (overlay) return;
  overlay = new SetupOverlay(step ?? (needStart() ? 'start' : 'hello'), hidesSkip, close);
  if (overlay.wizard.step === 'start') checkServerForStartStep(overlay.wizard);
}

/** Closes the setup and marks it as done, so that it doesn't open again. A new user then sees the tour of the app. */
function close(): void {
  if (!overlay) return;
  overlay.remove();
  overlay = null;
  const { settings } = requireOpenDiary();
  settings.setup = 'done';
  app.renderShell();
  void app.afterDataChange();
  app.go('overview', { noHash: true });
  if (!settings.tourDone && !hasGlobalFlag('QZ_NO_TOUR')) setTimeout(() => QZ.tour?.start(), TOUR_DELAY);
}

/**
 * Handles the back button of the device or the browser by showing the previous step. Returns true while the setup is
 * open, even at its first step, so that the button doesn't close the app.
 */
function back(): boolean {
  overlay?.wizard.goBack();
  return overlay !== null;
}

function redraw(): void {
  overlay?.draw();
}

on('data:changed', () => {
  if (overlay?.wizard.isBeforeFirstStep) {
    overlay.wizard.resetRows();
    if (hasDiaryData()) close();
  }
  redraw();
});

// The warning that the server doesn't respond appears and disappears with the connection.
on('server:conn', (answers) => {
  const isWarningWrong = overlay?.wizard.isServerUnreachable === answers;
  if (overlay?.wizard.step === 'start' && isWarningWrong) checkServerForStartStep(overlay.wizard);
});

export const portfolioSetup = {
  STEPS: SETUP_STEPS,
  TEMPLATES: PORTFOLIO_TEMPLATES,
  needed,
  needStart,
  open,
  close,
  back,
  /**
   * Returns how many presses of the back button the setup handles: one for each previous step, and one more so that the
   * button doesn't close the app at the first step. Returns 0 if the setup is closed.
   */
  stepsBack: (): number => (overlay ? 1 + overlay.wizard.previousSteps.length : 0),
  redraw,
  isOpen: (): boolean => overlay !== null,
};
QZ.setup = portfolioSetup;
