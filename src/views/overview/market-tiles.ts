/** Four tiles about the market on the overview of the Windows program. Each opens its own page. */
import { runOrLogError } from '../../app/run-or-log-error';
import { getChartColors } from '../../charts/paint/theme-colours';
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { MINUTE } from '../../foundation/time/durations';
import { isServerConfigured } from '../../market/requests/app-server';
import { listReportedDailyFlows } from '../../market/datasets/etf-flows';
import { FEAR_AND_GREED_ZONES } from '../../market/datasets/fear-and-greed';
import { formatMillions, formatLargeDollars } from '../../market/datasets/texts';
import { liq } from '../../market/liq';
import { loadLatestLiquidationTotal24Hours } from '../../market/liquidations/total-24-hours';
import { markets } from '../../market/markets';
import { renderBoldNumberColoredBySign, renderLongShortBar } from '../markets/kit/page-markup';
import { getOverridableDurationMs } from '../markets/kit/page-session';
import { drawSparkline } from './sparkline';
import { $ } from '../../foundation/ui/elements';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { addSparklineTooltip } from '../../foundation/ui/tips/sparkline-tooltips';
import { formatPercent } from '../../foundation/text/numbers';
import { formatDate } from '../../foundation/time/date-text';
import { getSignClass, clamp } from '../../foundation/helpers';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { isFiniteNumber } from '../../foundation/type-guards';

const FLOW_DAYS = 14;
const LINE_DAYS = 31;

function renderTileContent(figure: MarkupPart, chart: MarkupPart, line: MarkupPart): Markup {
  return html`<span class="kpi-v fig" data-fit="12">${figure}</span>${chart}<span class="kpi-d" data-fit="10"><span>${line}</span></span>`;
}

const renderPlaceholder = (reason: string): Markup =>
  renderTileContent(html`<span class="flat">—</span>`, null, T(reason));

function renderLiquidations(): Markup {
  const day = loadLatestLiquidationTotal24Hours();
  if (!day) return renderPlaceholder('Нужна связь с сервером');
  const longShare = day.usd ? day.long / day.usd : 0;
  const shares = { l: formatPercent(longShare, 0, false), s: formatPercent(1 - longShare, 0, false) };
  return renderTileContent(liq.usd(day.usd), renderLongShortBar(longShare), T('Лонги {l} · шорты {s}', shares));
}

function renderFearAndGreed(): Markup {
  const figures = markets.fngKept();
  if (!figures) return renderPlaceholder('Загрузка…');
  const { now, prev, week } = figures;
  const zone = FEAR_AND_GREED_ZONES.find(({ source }) => source === now.c);
  return renderTileContent(
    html`<span class="${now.v < 45 && 'neg'} ${now.v > 55 && 'pos'}">${now.v}</span><small>${zone ? T(zone.name) : now.c}</small>`,
    html`<span class="gauge"><i style="left:${clamp(now.v, 0, 100)}%"></i></span>`,
    renderDotSeparatedUnbreakableItems([prev && T('Вчера {v}', prev), week && T('неделю назад {v}', week)]),
  );
}

function renderEtfFlows(): Markup {
  const data = markets.kept('etf')?.data ?? {};
  const { last, w } = markets.etfStats(data);
  if (!last) return renderPlaceholder('Нужна связь с сервером');
  const days = listReportedDailyFlows(data).slice(-FLOW_DAYS);
  const maxFlow = Math.max(1, ...days.map(([, flow]) => Math.abs(flow)));
  const bars = days.map(([day, flow]) => {
    const height = Math.max(6, (Math.abs(flow) / maxFlow) * 100).toFixed(1);
    const sign = getSignClass(flow);
    return html`<i class="${sign}" style="height:${height}%" data-bartip="${formatDate(day, 'short')}" data-barval="${formatMillions(flow)}" data-barsign="${sign}"></i>`;
  });
  const line = renderDotSeparatedUnbreakableItems([
    formatDate(last[0], 'short'),
    translateWithMarkup('за 7 дней {v}', { v: renderBoldNumberColoredBySign(formatMillions(w)) }),
  ]);
  return renderTileContent(
    renderBoldNumberColoredBySign(formatMillions(last[1])),
    html`<span class="bars">${bars}</span>`,
    line,
  );
}

function renderCapitalisation(): Markup {
  const { cap, ch24, chDay, btcD } = markets.kept('mcap')?.data?.now ?? {};
  if (!isFiniteNumber(cap)) return renderPlaceholder(isServerConfigured() ? 'Загрузка…' : 'Нужна связь с сервером');
  const change = ch24 ?? chDay;
  const line = renderDotSeparatedUnbreakableItems([
    isFiniteNumber(change) &&
      html`${renderBoldNumberColoredBySign(formatPercent(change))} ${isFiniteNumber(ch24) ? T('за 24 ч') : T('за день')}`,
    isFiniteNumber(btcD) && html`${T('Доля Bitcoin')} <b>${formatPercent(btcD, 1, false)}</b>`,
  ]);
  return renderTileContent(formatLargeDollars(cap), html`<span class="spark"><canvas></canvas></span>`, line);
}

function drawCapitalisationLine(canvas: HTMLCanvasElement | null): void {
  const days = (markets.kept('mcap')?.data?.history ?? [])
    .filter(([, value]) => isFiniteNumber(value))
    .slice(-LINE_DAYS);
  const values = days.map(([, value]) => value);
  const hasFallen = (values.at(-1) ?? 0) < (values[0] ?? 0);
  drawSparkline(canvas, values, { color: hasFallen ? getChartColors().neg : getChartColors().accent });
  addSparklineTooltip(canvas, (i) => {
    const [day, value = 0] = days[i] ?? [];
    const previousValue = values[i - 1];
    const change = previousValue ? value / previousValue - 1 : 0;
    const t = formatDate(day, 'short') + (previousValue ? ` · ${formatPercent(change)}` : '');
    return { t, v: formatLargeDollars(value * 1e9), s: change > 0 ? 'pos' : change < 0 ? 'neg' : '' };
  });
}

const TILES = [
  ['mkt-cap', 'Капитализация криптовалют', 'globe', renderCapitalisation],
  ['mkt-liq', 'Ликвидации за сутки', 'zap', renderLiquidations],
  ['mkt-fng', 'Индекс страха и жадности', 'smile', renderFearAndGreed],
  ['mkt-etf', 'Притоки в Bitcoin-ETF', 'bank', renderEtfFlows],
] as const;

/** Draws the tiles from cached data. It does nothing if the overview has no tiles. */
export function renderMarketTiles(host: HTMLElement): void {
  if (!host.isConnected || !$('#ov-mkt', host)) return;
  // Cached data may be damaged. An error in one tile must not stop the rest of the overview.
  for (const [id, title, iconName, content] of TILES) {
    runOrLogError(id, () =>
      reconcileHtml(
        $(`#${id}`, host),
        html`<span class="kpi-l"><span>${T(title)}</span>${icon(iconName)}</span>${content()}`,
      ),
    );
  }
  fitMarkedTexts(host);
  runOrLogError('mkt-cap', () => drawCapitalisationLine($<HTMLCanvasElement>('#mkt-cap canvas', host)));
}

/** Draws the tiles and updates them regularly. Returns a function that stops the updates. */
export function startMarketTileUpdates(host: HTMLElement): () => void {
  function fetchData(): void {
    for (const request of [liq.refreshTile(), markets.fetchOne('etf'), markets.fetchOne('mcap'), markets.fng()])
      void request.catch(() => null).then(() => renderMarketTiles(host));
  }
  renderMarketTiles(host);
  fetchData();
  const timer = setInterval(fetchData, getOverridableDurationMs('QZ_MKT_POLL_MS', 5 * MINUTE));
  return () => clearInterval(timer);
}
