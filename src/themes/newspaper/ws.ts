/**
 * The newspaper theme, in the style of 1930. It isn't animated: the market's mood selects the front page behind the
 * panes, the headline and the engraving.
 */
import { app } from '../../app/app';
import { isTodayChangeKnown } from '../../app/kit/today-change';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import type { Mood } from '../mood/moods';
import type { RootMarks } from '../stage/root-marks';
import { createMoodTheme } from '../stage/theme';
import { keepResultWhileCatchingUp } from '../stage/keep-result-while-catching-up';
import { removeFrontPages, showFrontPage } from './editions';
import { renderNewspaperIcon } from './icons';
import { describeLeaders } from './quotes';
import { renderStrip, updateStrip } from './strip';
import './newspaper.css';

const HEADS: Record<Mood, string> = {
  gold: 'Золотая эпоха рынка',
  sun: 'Быки набирают силу',
  clouds: 'Портфель держит курс',
  rain: 'Медведи теснят рынок',
  storm: 'Крах на бирже!',
};

/** The colour of each mood's headline. These are CSS variables, because dark mode needs lighter colours. */
const TAG_COLORS: Record<Mood, string> = {
  gold: 'var(--chart-ink-gold)',
  sun: 'var(--text)',
  clouds: 'var(--text)',
  rain: 'var(--neg)',
  storm: 'var(--neg)',
};

const { face } = createMoodTheme({
  skin: 'wallst',
  key: 'ws',
  defaults: { head: true, art: true, mood: true },
  NAMES: {
    gold: 'Золотая эпоха',
    sun: 'Быки набирают силу',
    clouds: 'Штиль',
    rain: 'Медведи теснят',
    storm: 'Крах на бирже',
  },
  DESC: {
    gold: 'Портфель сильно растёт — заголовок о золотой эпохе, лучи и серпантин',
    sun: 'Портфель растёт — заголовок о быках',
    clouds: 'Боковик — спокойная газетная полоса',
    rain: 'Портфель падает — заголовок о медведях',
    storm: 'Обвал — экстренный выпуск о крахе и толпа у биржи',
  },
  toasts: { gold: 'Золотая эпоха: портфель {p} за день', storm: 'Экстренный выпуск: портфель {p} за день', ms: 3800 },
  getRootMarks: ({ head, art }, mood): RootMarks => ({
    'data-place': 'live',
    'data-ws': head ? mood : 'off',
    'data-ws-art': art ? null : 'off',
    'data-ws-crash': face.tagMode() === 'storm' ? '' : null,
  }),
  onMoodShown(mood): void {
    showFrontPage(face.cfg().head ? mood : null);
    updateStrip(app.live);
  },
  onDeactivated: removeFrontPages,
});

function splash(host: HTMLElement): void {
  const logo = host.querySelector('.splash-logo');
  if (logo) setInnerHtml(logo, html`<img class="jv-logo" src="img/wallst/crest.svg" alt="Jovimar">`);
  if (host.querySelector('.ws-edition')) return;
  host
    .querySelector('.splash-title')
    ?.after(createElementFromMarkup(html`<div class="ws-edition">${T('Вечерний выпуск')}</div>`));
}

const lineOf = keepResultWhileCatchingUp(describeLeaders);

function scoreHtml(live: LiveView | null): Markup {
  const line = live && face.active() && lineOf(live);
  if (!line) return html``;
  // While today's changes aren't known, the line is invisible but keeps its place.
  return html`<p class="ws-deck"${!isTodayChangeKnown(live) && html` style="visibility:hidden"`}>${line}</p>`;
}

export const ws = {
  ...face,
  HEADS,
  TAG_COLORS,
  icon: renderNewspaperIcon,
  tag: (): string | null => (face.active() ? HEADS[face.tagMode()] : null),
  state: () => ({ ...face.state(), reduced: false, back: document.querySelector('.ws-back') !== null }),
  /** Returns the line below the portfolio's total, which names the assets that have risen and fallen most today. */
  scoreHtml,
  /** Returns the strip below the newspaper's title, with the date and a ticker. */
  stripHtml: (): Markup => renderStrip(app.live),
  updateStrip,
  splash,
};
QZ.ws = ws;

QZ.wsThumb = () =>
  html`<span class="ws-thumb"><img src="img/wallst/exch-crowd.webp" alt=""><b>Jovimar</b><i>${T('Крах на бирже!')}</i></span>`;
