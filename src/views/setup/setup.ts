/** Takes a new person from an empty diary to a portfolio that is set up. */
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

const TOUR_MS = 700;

let layer: SetupOverlay | null = null;

function switchedOn(name: 'QZ_NO_START' | 'QZ_NO_TOUR'): boolean {
  return Boolean((globalThis as Record<string, unknown>)[name]);
}

function needed(): boolean {
  const doc = engine.get();
  return doc?.settings.setup === 'new' && doc.assets.length === 0 && isEmpty(doc);
}

/** While the server answers, the first screen leads on only through an account: without a server the set-up begins after it. */
function needStart(): boolean {
  return Boolean(QZ.server?.enabled() && !QZ.server.signedIn() && hasWebCrypto() && !switchedOn('QZ_NO_START'));
}

function open(step?: StepId, { noSkip = false } = {}): void {
  if (layer) return;
  layer = new SetupOverlay(step ?? (needStart() ? 'start' : 'hello'), noSkip, close);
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

/** The host's back button never leaves the app from here. */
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
  /** With the layer itself, which stays at its first step. */
  stepsBack: (): number => (layer ? 1 + layer.wizard.previousSteps.length : 0),
  redraw,
  isOpen: (): boolean => layer !== null,
};
QZ.setup = setup;
