/** TradingView's own chart, for instruments whose candles the app can't request. */
import { i18n, T } from '../../foundation/i18n';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { native } from '../../foundation/native';
import { TRADINGVIEW_URL } from './screener';
import { CHART_WIDGET_URL } from './tradingview';

export interface TradingViewWidget {
  destroy(): void;
  /** Does nothing, because TradingView's chart updates its prices itself. */
  live(): void;
  redraw(): void;
}

const LOCALES = { en: 'en', zh: 'zh_CN', ru: 'ru' } as const;

/** The frame may run scripts and open TradingView's site in a new window. It may not navigate the app's page. */
const SANDBOX_PERMISSIONS = 'allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox';

function createConfiguration(ticker: string, interval = '60') {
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

/**
 * Opens the chart in a window of the native host, so that no foreign script runs in the app's page. If the host is too
 * old for this, asks the user to update the app.
 */
function openWindow(container: HTMLElement, ticker: string, title: string, config: string): void {
  const open = () =>
    native.sync('openChart', `${TRADINGVIEW_URL}/chart/?symbol=${encodeURIComponent(ticker)}`, title, config);
  if (!native.has('openChart')) {
    setInnerHtml(container, html`<div class="empty"><p>${T('Для этого графика обновите приложение')}</p></div>`);
    return;
  }
  setInnerHtml(
    container,
    html`<div class="empty">
    <p>${T('График TradingView открыт отдельным окном')}</p>
    <button class="btn sm" type="button">${T('Открыть снова')}</button>
  </div>`,
  );
  container.querySelector('button')?.addEventListener('click', open);
  open();
}

/** Shows the chart in a frame from TradingView's own origin. Its scripts can't access the diary. */
function showFrame(container: HTMLElement, title: string, config: string): void {
  const address = `${CHART_WIDGET_URL}?locale=${LOCALES[i18n.base()]}#${encodeURIComponent(config)}`;
  setInnerHtml(
    container,
    html`<iframe class="tv-embed" src="${address}" title="${title}" sandbox="${SANDBOX_PERMISSIONS}"></iframe>`,
  );
}

/** Shows TradingView's chart in an element, or in a separate window within a native host. */
export function mountTradingViewChart(
  container: HTMLElement,
  ticker: string,
  { interval, title }: { interval?: string; title?: string } = {},
): TradingViewWidget {
  const config = JSON.stringify(createConfiguration(ticker, interval));
  if (native.available) openWindow(container, ticker, title || ticker, config);
  else showFrame(container, title || ticker, config);
  return {
    destroy: () => container.replaceChildren(),
    live() {},
    redraw() {},
  };
}
