/** The last module of all: starts the app once the others stand. */
import { T } from '../foundation/i18n';
import { html, put } from '../foundation/markup';
import { store } from '../foundation/store';
import { boot } from './boot';

/** The first frame waits a little for the interface's font, so that nothing changes its width. */
async function fontReady(): Promise<void> {
  if (!('fonts' in document)) return;
  const limit = new Promise((finish) => { setTimeout(finish, 600); });
  await Promise.race([document.fonts.load('600 16px Inter').catch(() => {}), limit]);
}

function showFailure(error: unknown): void {
  const trace = error instanceof Error ? error.stack ?? String(error) : String(error);
  document.body.className = 'start-failed';
  put(document.body, html`<h1>${T('Ошибка запуска')}</h1><pre>${trace}</pre>`);
}

async function start(): Promise<void> {
  try {
    await Promise.all([fontReady(), store.open()]);
    boot();
  } catch (error) {
    console.error('start', error);
    showFailure(error);
  }
}

addEventListener('error', ({ message, filename, lineno }) => console.error('Uncaught', message, filename, lineno));
addEventListener('unhandledrejection', ({ reason }) => console.error('Uncaught', reason));
void start();
