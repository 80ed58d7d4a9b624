/** The splash of every start: the logo, a quotation and the progress. */
import { i18n, T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { emit, on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { runOrLogError } from '../run-or-log-error';
import { getAnimatedTheme, getActiveSkin } from '../appearance/skins';
import { state } from '../state';
import { chooseSplashSaying, type DisplayedSaying } from './saying';
import './splash.css';
import { setText, $, createElementFromMarkup } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

export interface Splash {
  /** Resolves when the splash begins to fade. */
  ended: Promise<void>;
  setStatus(text: string): void;
}

const FADE_MS = 600;
const MOTTO = 'Ваш капитал. Ваш контроль. Ваше будущее.';

function renderQuotation(shown: DisplayedSaying | null): Markup | null {
  if (!shown) return null;
  const text = i18n.lang === 'en' ? `“${shown.text}”` : `«${shown.text}»`;
  return html`<figure class="splash-quote${shown.isAboutCity && ' spb-quote'}"><blockquote class="q-text">${text}</blockquote>
    <figcaption><b class="q-who">${shown.author}</b><span class="q-role">${shown.role}</span></figcaption></figure>`;
}

function renderSplash(shown: DisplayedSaying | null): Markup {
  return html`<div class="splash-center">
      <div class="splash-logo">${QZ.jvLogo?.(getActiveSkin().id, { animated: true, id: 'splash' })}</div>
      <div class="splash-title">Jovimar</div>
      <div class="splash-sub">${T(MOTTO)}</div>
      <div class="splash-bar"><i></i></div>
      <div class="splash-status" role="status"></div>
    </div>${renderQuotation(shown)}`;
}

function animateSplash(host: HTMLElement): void {
  const bar = $('.splash-bar i', host);
  const theme = getAnimatedTheme();
  // In these two themes, the background animation shows the progress.
  const scene = theme === QZ.spb || theme === QZ.fb ? theme : undefined;
  const start = performance.now();
  const frame = (): void => {
    const progress = Math.min(1, (performance.now() - start) / state.SPLASH_MS);
    if (bar) bar.style.width = `${(100 * progress).toFixed(1)}%`;
    runOrLogError('splash', () => scene?.splashProgress?.(progress));
    if (progress < 1) requestAnimationFrame(frame);
  };
  requestAnimationFrame(frame);
  runOrLogError('splash', () => theme?.splash?.(host));
}

/**
 * Updates the texts of the splash screen. This is needed if the translations are loaded only after the splash screen
 * has appeared.
 */
function updateTexts(host: HTMLElement, shown: DisplayedSaying | null): void {
  setText($('.splash-sub', host), T(MOTTO));
  const figure = renderQuotation(shown);
  if (figure) $('.splash-quote', host)?.replaceWith(createElementFromMarkup(figure));
}

function showLater(ms: number, text: string): void {
  setTimeout(() => toast(text, 'ok', 5200), ms);
}

function showStartMessages(): void {
  const { firstRunToast, seasonIntro, spbIntro, fbIntro, wsIntro } = state;
  Object.assign(state, { firstRunToast: null, seasonIntro: null, spbIntro: false, fbIntro: false, wsIntro: false });
  if (firstRunToast) toast(firstRunToast, 'ok', 4200);
  if (spbIntro) showLater(0, T('Включена петербургская тема. Другие — Настройки → Кастомные темы'));
  if (fbIntro) showLater(300, T('Новое: тема «Футбол» и быки с медведями в 3D — Настройки → Кастомные темы'));
  if (wsIntro) showLater(300, T('Новое: тема «Уолл-стрит 1930» — газета тридцатых годов. Настройки → Кастомные темы'));
  if (seasonIntro) showLater(600, seasonIntro);
}

/** Makes the page unreachable for the keyboard while the splash covers it. */
function setPageInert(isInert: boolean): void {
  $('#app')?.toggleAttribute('inert', isInert);
}

function endSplash(host: HTMLElement): void {
  setPageInert(false);
  host.classList.add('hide');
  emit('splash:end');
  for (const theme of [QZ.wx, QZ.snow]) runOrLogError('splash', () => theme?.splashEnd?.());
  setTimeout(() => {
    for (const theme of [QZ.spb, QZ.fb, QZ.bull]) runOrLogError('splash', () => theme?.splashEnd?.());
    host.remove();
  }, FADE_MS);
}

export function showSplash(): Splash {
  const host = $('#splash');
  if (!host) return { ended: Promise.resolve(), setStatus: () => {} };
  const chosen = chooseSplashSaying();
  setInnerHtml(host, renderSplash(chosen()));
  const leaveLanguage = on('lang', () => updateTexts(host, chosen()));
  setPageInert(true);
  animateSplash(host);
  const line = $('.splash-status', host);
  const done = new Promise<void>((finish) => {
    setTimeout(() => {
      leaveLanguage();
      endSplash(host);
      finish();
      showStartMessages();
    }, state.SPLASH_MS);
  });
  return { ended: done, setStatus: (text) => setText(line, text) };
}
