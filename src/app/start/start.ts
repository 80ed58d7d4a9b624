/** The last module of all: starts the app once the others stand. */
import { T } from '../../foundation/i18n';
import { html, put } from '../../foundation/text/markup';
import { store } from '../../foundation/store';
import { app } from '../app';

// As written: any letters of the two scripts do.
const LETTERS = 'Jovimar Обзор';

/** The faces of the first frames: the interface's and those of the skin's titles. */
function faces(): string[] {
  const style = getComputedStyle(document.documentElement);
  const weight = style.getPropertyValue('--w-title') || '400';
  const titles = ['--font-title', '--font-mast'].map((name) => style.getPropertyValue(name)).filter(Boolean);
  return ['600 16px Inter', ...titles.map((family) => `${weight} 16px ${family}`)];
}

/** The first frame waits a little for its fonts, so that no text changes its width. */
async function fontsReady(): Promise<void> {
  if (!('fonts' in document)) return;
  const loaded = faces().map((face) => document.fonts.load(face, LETTERS).catch(() => {}));
  const limit = new Promise((finish) => {
    setTimeout(finish, 600);
  });
  await Promise.race([Promise.all(loaded), limit]);
}

function showFailure(error: unknown): void {
  const trace = error instanceof Error ? (error.stack ?? String(error)) : String(error);
  document.body.className = 'start-failed';
  put(document.body, html`<h1>${T('Ошибка запуска')}</h1><pre>${trace}</pre>`);
}

async function start(): Promise<void> {
  try {
    await Promise.all([fontsReady(), store.open()]);
    app.boot();
  } catch (error) {
    console.error('start', error);
    showFailure(error);
  }
}

addEventListener('error', ({ message, filename, lineno }) => console.error('Uncaught', message, filename, lineno));
addEventListener('unhandledrejection', ({ reason }) => console.error('Uncaught', reason));
// Outside the script's own run: with a debugger attached, a font asked for within it has the whole script read again.
queueMicrotask(() => void start());
