/** The last module of all: starts the app once the others stand. */
import { T } from '../../foundation/i18n';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { waitAtMost } from '../../foundation/time/waiting';
import { app } from '../app';
import { loadLastLanguage } from '../look/apply-language';
import { openStorage } from './open-storage';

// As written: any letters of the two scripts and a figure do.
const LETTERS = 'Jovimar Обзор 1';
/** The first frame waits so long for its fonts and its language: no text changes its width, and the splash isn't English. */
const WAIT_MS = 600;

/** The faces of the first frames: the interface's and those of the skin's titles. */
function faces(): string[] {
  const style = getComputedStyle(document.documentElement);
  const weight = style.getPropertyValue('--w-title') || '400';
  const titles = ['--font-title', '--font-mast'].map((name) => style.getPropertyValue(name)).filter(Boolean);
  return ['600 16px "Inter Figures", Inter', ...titles.map((family) => `${weight} 16px ${family}`)];
}

async function fontsReady(): Promise<void> {
  if (!('fonts' in document)) return;
  await Promise.all(faces().map((face) => document.fonts.load(face, LETTERS).catch(() => {})));
}

function showFailure(error: unknown): void {
  const trace = error instanceof Error ? (error.stack ?? String(error)) : String(error);
  document.body.className = 'start-failed';
  setInnerHtml(document.body, html`<h1>${T('Ошибка запуска')}</h1><pre>${trace}</pre>`);
}

async function start(): Promise<void> {
  try {
    await Promise.all([waitAtMost(WAIT_MS, Promise.all([fontsReady(), loadLastLanguage()])), openStorage()]);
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
