/** The last module to load. It starts the app. */
import { T } from '../../foundation/i18n';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { waitAtMost } from '../../foundation/time/waiting';
import { app } from '../app';
import { loadLastUsedLanguage } from '../appearance/apply-language';
import { openStorageWithHelpIfSlow } from './open-storage';

// Not translated: sample text for loading the fonts, with letters of both scripts and a digit.
const SAMPLE_TEXT = 'Jovimar Обзор 1';
/**
 * How long the first frame waits for fonts and translations. Without them texts would change their width, and the
 * splash would be in English.
 */
const TIMEOUT_MS = 600;

/** The fonts of the first frame: that of the interface and those of the theme's titles. */
function listFonts(): string[] {
  const style = getComputedStyle(document.documentElement);
  const weight = style.getPropertyValue('--w-title') || '400';
  const titles = ['--font-title', '--font-mast'].map((name) => style.getPropertyValue(name)).filter(Boolean);
  return ['600 16px "Inter Figures", Inter', ...titles.map((family) => `${weight} 16px ${family}`)];
}

async function loadFonts(): Promise<void> {
  if (!('fonts' in document)) return;
  await Promise.all(listFonts().map((face) => document.fonts.load(face, SAMPLE_TEXT).catch(() => {})));
}

function showFailure(error: unknown): void {
  const trace = error instanceof Error ? (error.stack ?? String(error)) : String(error);
  document.body.className = 'start-failed';
  setInnerHtml(document.body, html`<h1>${T('Ошибка запуска')}</h1><pre>${trace}</pre>`);
}

async function start(): Promise<void> {
  try {
    await Promise.all([
      waitAtMost(TIMEOUT_MS, Promise.all([loadFonts(), loadLastUsedLanguage()])),
      openStorageWithHelpIfSlow(),
    ]);
    app.boot();
  } catch (error) {
    console.error('start', error);
    showFailure(error);
  }
}

addEventListener('error', ({ message, filename, lineno }) => console.error('Uncaught', message, filename, lineno));
addEventListener('unhandledrejection', ({ reason }) => console.error('Uncaught', reason));
// The start runs in a microtask of its own, because with a debugger attached, loading a font during the script's first
// run makes the browser parse the whole script again.
queueMicrotask(() => void start());
