/** The tab of the liquidation bot. The user chooses a coin, and its chart opens with the bot. */
import { saveDiaryLater } from '../../app/save';
import { vc } from '../../app/vc';
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { isServerConfigured } from '../../market/requests/app-server';
import { getTickerOfTypedCoin } from '../../market/exchanges/find-coins';
import { liq } from '../../market/liq';
import { getCoinWithoutContractSize } from '../../market/liquidations/texts';
import type { LiquidationSummary } from '../../market/liquidations/types';
import { renderEmptyOrLoadingState, renderMarketCard, renderOfflineNotice } from '../../views/markets/kit/page-markup';
import { bindClickHandlers, type MarketPageSession } from '../../views/markets/kit/page-session';
import { renderSegmentedChoice } from '../bot-forms/fields';
import { getLiquidationBotSettings } from '../liqbot/bot-settings';
import { renderBotIntro, renderBotPage } from './page-markup';
import { toast } from '../../foundation/ui/toasts';
import { $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { formatNumber } from '../../foundation/text/numbers';

/**
 * Each pair holds the code that goes to the bot's settings and to the chart, and the label on the
 * button.
 */
const TIMEFRAME_CHOICES = [
  ['1m', '1 мин'],
  ['5m', '5 мин'],
  ['15m', '15 мин'],
  ['1h', '1 час'],
] as const;
const COINS_SHOWN = 12;
/** The delay before the bot opens on a chart. By then the opening animation of the chart's sheet or tab has ended. */
const BOT_OPEN_DELAY_MS = 500;

/** Opens a coin's chart with the liquidation bot. `coinInput` is the coin's name or ticker as the user typed it. */
export function openLiquidationBotChart(coinInput: string, timeframe: string): void {
  const name = getTickerOfTypedCoin(coinInput);
  // Without a recognized coin there is no trading pair to build, so nothing opens.
  if (!name) return;
  // The chart takes the coin's pair with USDT on Binance: for the name BTC, the symbol is BTCUSDT.
  const q = { src: 'binance', sym: `${name}USDT`, name };
  // The terminal's tab comes first. If the terminal is absent or disabled, or gives no tab,
  // `inTab` is falsy and the chart opens in a sheet instead.
  const inTab = QZ.term?.enabled() && QZ.term.open({ q, tf: timeframe }, { tf: true });
  if (!inTab) vc.quoteSheet({ ...q, tf: timeframe });
  // The chart is looked up inside the callback and not before the delay, because the widget to
  // attach to is the one that has just been opened. Where it is found depends on which of the two
  // ways was taken above.
  setTimeout(() => QZ.liqbot?.open(inTab ? QZ.term?.activeWidget() : AssetChart.last), BOT_OPEN_DELAY_MS);
}

/**
 * The bot's stored timeframe may be one that this tab doesn't offer. Then no button would match
 * it, so the tab falls back to 5 minutes.
 */
const getChosenTimeframe = (): string =>
  TIMEFRAME_CHOICES.find(([code]) => code === getLiquidationBotSettings().tf)?.[0] ?? '5m';

/**
 * Builds the list of coins from the server's summary. A summary without `top` is treated like an
 * empty one and gives the notice that there is no data.
 */
function renderMostLiquidatedCoins({ top = [] }: LiquidationSummary): Markup {
  const coins = top.slice(0, COINS_SHOWN);
  if (coins.length === 0) return renderEmptyOrLoadingState(T('Нет данных о ликвидациях'), 'zap');
  // The largest total sets the scale of the bars in all rows. The minimum of 1 prevents a division
  // by zero when the amounts are all zero.
  const maxAmount = Math.max(1, ...coins.map(({ usd }) => usd));
  // The bar's width is the share of the largest total. If that is 400 dollars, a coin with 300 in
  // longs and 100 in shorts gets bars of 75.0% and 25.0%.
  const renderShare = (usd: number): Markup => html`<i style="width:${((usd / maxAmount) * 100).toFixed(1)}%"></i>`;
  const rows = coins.map(({ sym, n, long, short, usd }) => {
    const name = html`<span><span class="row-t">${sym}</span><span class="row-s">${T('{n} ликвидаций', { n: formatNumber(n, 0) })}</span></span>`;
    // The `data-coin` attribute connects the row to the `coin` handler in `renderLiquidationsTab`,
    // which receives the symbol as it is listed here.
    return html`<button type="button" class="row bot-leader" data-coin="${sym}">${liq.coinIcon(sym)}${name}<span class="bot-sides">${renderShare(long)}${renderShare(short)}</span><b class="row-r num">${liq.usd(usd)}</b>${icon('chevR')}</button>`;
  });
  return html`<div class="rows">${rows}</div>`;
}

/**
 * Renders the whole tab around the given list. The selected timeframe is read from the settings on
 * each call, so a redraw after a press shows the new choice.
 */
function renderTab(list: Markup): Markup {
  const about = T(
    'Бот входит в позицию, когда индикатор ликвидаций даёт сигнал: в свече ликвидировано много лонгов или шортов. Выберите монету — откроется её график с ботом: проверьте его на истории, в симуляторе торговли или в демотрейдинге. Плечо, направление, стоп-лосс, тейк-профит и депозит задаются вручную, а «Подобрать» найдёт настройки под защитный, нейтральный или агрессивный риск.',
  );
  const hint = T('Монета, например BTC');
  const search = html`<div class="bot-form bot-coin">${renderSegmentedChoice(TIMEFRAME_CHOICES, getChosenTimeframe(), 'tf')}<div class="in"><input placeholder="${hint}" aria-label="${hint}" autocapitalize="characters" autocomplete="off"></div>
    <button type="button" class="btn primary" data-open>${T('Открыть график')}</button></div>`;
  const coinCard = html`<div class="win">${renderBotIntro('zap', T('Бот ликвидаций'), about)}${renderMarketCard(T('Монета'), null, search)}</div>`;
  return renderBotPage(
    html`<div class="bot-columns">${coinCard}<div class="win">${renderMarketCard(T('Больше всего ликвидаций за 24 часа'), null, list)}</div></div>`,
  );
}

/**
 * Draws the tab at once with a placeholder for the list, then requests the summary and draws
 * again. `list` is shared by these steps: whatever it holds is what each `draw` shows.
 */
export function renderLiquidationsTab(pageSession: MarketPageSession, root: HTMLElement): void {
  let list = isServerConfigured()
    ? renderEmptyOrLoadingState(T('Загрузка…'))
    : renderEmptyOrLoadingState(
        T('Ликвидации берут данные с сервера приложения — в этой сборке он не настроен.'),
        'cloud',
      );
  // The request can finish after the page was closed, and then the root must not be touched.
  const draw = (): boolean => pageSession.isClosed || reconcileHtml(root, renderTab(list));
  // The typed coin isn't kept in a variable or in the settings. It is read from the field at the
  // moment it is needed.
  const readCoinInput = (): string => $<HTMLInputElement>('input', root)?.value.trim() ?? '';
  bindClickHandlers(root, {
    tf: (tf) => {
      // Writes into the stored settings object itself, so `getChosenTimeframe` sees the new value
      // in the `draw` below.
      Object.assign(getLiquidationBotSettings(), { tf });
      saveDiaryLater();
      draw();
    },
    // Exchanges list some coins as contracts of 1000 units, for example "1000PEPE". The chart is that of the coin
    // itself.
    coin: (coin) => openLiquidationBotChart(getCoinWithoutContractSize(coin), getChosenTimeframe()),
    // An empty field gets a message here, because `openLiquidationBotChart` returns silently when
    // it has no coin.
    open: () =>
      readCoinInput()
        ? openLiquidationBotChart(readCoinInput(), getChosenTimeframe())
        : toast(T('Введите монету'), 'err'),
  });
  // The field isn't inside a form element, so the browser wouldn't submit anything on Enter. The
  // key has to be handled here.
  root.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Enter' && target instanceof HTMLInputElement)
      openLiquidationBotChart(readCoinInput(), getChosenTimeframe());
  });
  draw();
  // Without a server there is nothing to request, and the notice chosen for `list` at the start
  // stays.
  if (!isServerConfigured()) return;
  // Both outcomes of the request lead to markup: the list of coins, or the notice about the failed
  // connection. The next step can therefore treat them alike.
  void liq
    .summary(['h=24'])
    .then(renderMostLiquidatedCoins, renderOfflineNotice)
    .then((content) => {
      // Stored before drawing, so that a later redraw, for example after a change of timeframe,
      // still shows the loaded content and not the placeholder.
      list = content;
      return draw();
    });
}
