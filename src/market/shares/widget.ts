/** TradingView's own chart, for an instrument whose candles the app can't get. */
import { i18n, T } from '../../foundation/i18n';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { native } from '../../foundation/native';
import { TRADINGVIEW_URL } from './screener';
import { CHART_WIDGET_URL } from './tradingview';

export interface TvWidget {
  destroy(): void;
  /** The chart keeps itself current. */
  live(): void;
  redraw(): void;
}

const LOCALES = { en: 'en', zh: 'zh_CN', ru: 'ru' } as const;

/** The frame may run and open its own site, but not lead this page away. */
const ALLOWED = 'allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox';

function configuration(ticker: string, interval = '60') {
  const light = document.documentElement.dataset['theme'] === 'light';
  return {
    autosize: true,
    symbol: ticker,
    interval,
    timezone: 'Europe/Moscow',
    theme: light ? 'light' : 'dark',
    style: '1',
    locale: LOCALES[i18n.base()],
    allow_symbol_change: false,
    hide_side_toolbar: true,
    hide_volume: true,
    withdateranges: true,
    save_image: false,
    backgroundColor: light ? 'rgba(255, 255, 255, 1)' : 'rgba(6, 13, 29, 1)',
    gridColor: light ? 'rgba(20, 40, 80, 0.06)' : 'rgba(120, 150, 210, 0.08)',
    support_host: TRADINGVIEW_URL,
  };
}

/** A foreign script never runs in the page of the apps: the host shows the chart in a window of its own. */
function openWindow(host: HTMLElement, ticker: string, title: string, config: string): void {
  const open = () =>
    native.sync('openChart', `${TRADINGVIEW_URL}/chart/?symbol=${encodeURIComponent(ticker)}`, title, config);
  if (!native.has('openChart')) {
    setInnerHtml(host, html`<div class="empty"><p>${T('Для этого графика обновите приложение')}</p></div>`);
    return;
  }
  setInnerHtml(
    host,
    html`<div class="empty">
    <p>${T('График TradingView открыт отдельным окном')}</p>
    <button class="btn sm" type="button">${T('Открыть снова')}</button>
  </div>`,
  );
  host.querySelector('button')?.addEventListener('click', open);
  open();
}

/** A frame of TradingView's own origin: its scripts can't reach the diary. */
function embed(host: HTMLElement, title: string, config: string): void {
  const address = `${CHART_WIDGET_URL}?locale=${LOCALES[i18n.base()]}#${encodeURIComponent(config)}`;
  setInnerHtml(host, html`<iframe class="tv-embed" src="${address}" title="${title}" sandbox="${ALLOWED}"></iframe>`);
}

export function widget(
  host: HTMLElement,
  ticker: string,
  { interval, title }: { interval?: string; title?: string } = {},
): TvWidget {
  const config = JSON.stringify(configuration(ticker, interval));
  if (native.available) openWindow(host, ticker, title || ticker, config);
  else embed(host, title || ticker, config);
  return {
    destroy: () => host.replaceChildren(),
    live() {},
    redraw() {},
  };
}
