/** The liquidations of a period: totals, by exchange and by coin. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { liq } from '../../market/liq';
import { hasNoLiveFeed, isFeedDown, isSummaryUnknown } from '../../market/liquidations/day-total';
import { type LiquidationPageFilter, PERIODS } from '../../market/liquidations/filter';
import type { LiquidationTotals, LiquidationSummary } from '../../market/liquidations/types';
import {
  renderMissingData,
  card,
  renderOfflineNotice,
  renderLongShortBar,
  renderToolButton,
  renderMarketWarning,
} from '../markets/kit/pieces';
import { type TableColumn, table } from '../markets/kit/table';
import { renderSideBadge } from './feed';
import { getLiquidationRules } from './rules';
import { pick } from '../../foundation/ui/choices';
import { renderDotSeparatedList } from '../../foundation/ui/dot-separated';
import { num, pct } from '../../foundation/text/numbers';
import { isoDate } from '../../foundation/time/days';
import { fmtDate } from '../../foundation/time/date-text';

const TOP_COINS = 10;
/** The page's width in pixels up to which tables show shortened figures. */
const NARROW = 600;
const NONE: LiquidationTotals = { usd: 0, long: 0, short: 0 };

const shareOf = (part: number, { usd }: LiquidationTotals): string => pct(usd ? part / usd : null, 1, false);

const bar = ({ long, short }: LiquidationTotals): MarkupPart =>
  long + short > 0 ? renderLongShortBar(long / (long + short)) : html`<span class="mix split"></span>`;

function periodText({ from, to, h }: LiquidationPageFilter): string {
  if (from || to) return T('Ликвидировано с {a} по {b}', { a: fmtDate(from) || '…', b: fmtDate(to) || T('сегодня') });
  if (h === 'all') return T('Ликвидировано за всё время');
  return T('Ликвидировано за {p}', { p: T(PERIODS.find(([hours]) => hours === h)?.[1] ?? '') });
}

function biggest({ biggest: one }: LiquidationSummary): Markup | false {
  if (!one) return false;
  const about = renderDotSeparatedList([
    html`<b>${one.sym}</b> ${renderSideBadge(one.side)}`,
    liq.exName(one.ex),
    liq.timeOf(one.at),
  ]);
  return html`<button type="button" class="liq-biggest" data-biggest ${Boolean(one.hour) && html`disabled`}><span class="liq-l">${icon('zap')}${T('Крупнейшая')}</span>
    <b class="liq-v num" data-fit="12">${liq.usd(one.usd)}</b><span class="hint">${about}</span></button>`;
}

function totals(filter: LiquidationPageFilter, sum: LiquidationSummary): Markup {
  const side = (label: string, size: number, cls: string): Markup =>
    html`<div><span class="liq-l">${label}</span><b class="liq-v num ${cls}" data-fit="12">${liq.usd(size)}</b><span class="hint">${shareOf(size, sum)}</span></div>`;
  const deafText = T('Нет связи с биржами: новые ликвидации не поступают, сервер повторяет попытку.');
  if (isSummaryUnknown(sum)) return renderMissingData(deafText, 'cloud');
  const deaf = hasNoLiveFeed(sum) && renderMarketWarning(deafText);
  return html`<div class="liq-totals"><p class="liq-l">${periodText(filter)}</p>
    <p class="mk-figure fig" data-fit="14"><span>${liq.usd(sum.usd)}</span><small>${T('{n} ликвидаций', { n: num(sum.n, 0) })}</small></p>${bar(sum)}
    <div class="liq-sides">${side(T('Лонги'), sum.long, 'neg')}${side(T('Шорты'), sum.short, 'pos')}${biggest(sum)}</div>${deaf}</div>`;
}

export function renderSummaryCard(
  filter: LiquidationPageFilter,
  sum: LiquidationSummary | null,
  failed: boolean,
): Markup {
  const active = liq.activeOf(filter);
  const rules = getLiquidationRules().filter(({ enabled }) => enabled).length;
  const tools = [
    filter.from || filter.to
      ? html`<span class="hint">${T('за даты фильтра')}</span>`
      : pick('period', filter.h, PERIODS),
    renderToolButton('filter', 'filter', T('Фильтры'), active.length > 0, active.length),
    renderToolButton('rules', 'bell', T('Уведомления'), rules > 0, rules),
  ];
  const filters =
    active.length > 0 &&
    html`<p class="liq-active"><span class="ell">${active.join(' · ')}</span><button type="button" class="mini" data-reset>${T('Сбросить')}</button></p>`;
  const without = failed ? renderOfflineNotice() : renderMissingData(T('Загрузка…'));
  const old = sum && failed && renderMarketWarning(T('Нет связи с сервером — показаны последние данные.'));
  return html`<div class="card-head"><h2 class="title" data-fit="13">${T('Сводка')}</h2>${tools}</div><div>${filters}</div>${sum ? totals(filter, sum) : without}${old}`;
}

type Row = LiquidationTotals & { name: Markup; sym?: string };

function columns(head: string, sum: LiquidationSummary, width: number): TableColumn<Row>[] {
  const written = width <= NARROW ? liq.usdS : liq.usd;
  const amount = (usd: number): string => written(isSummaryUnknown(sum) ? null : usd);
  return [
    { key: 'n', head, cell: ({ name }) => html`<span class="liq-name">${name}</span>` },
    { key: 'long', head: T('Лонги'), cell: ({ long }) => amount(long) },
    { key: 'short', head: T('Шорты'), cell: ({ short }) => amount(short) },
    { key: 'split', head: '', cell: bar },
    { key: 'usd', head: T('Всего'), cell: ({ usd }) => html`<b>${amount(usd)}</b>` },
    { key: 'share', head: T('Доля'), cell: ({ usd }) => shareOf(usd, sum) },
  ];
}

function keeping({ since, keepDays = 365 }: LiquidationSummary): Markup | false {
  if (!since) return false;
  const d = fmtDate(isoDate(new Date(since)));
  const kept = T('Сервер хранит ликвидации с {d}: итоги по часам — всегда, каждую ликвидацию — {n} дней.', {
    d,
    n: keepDays,
  });
  return html`<footer class="card mk-source"><p>${kept} ${T('MEXC и KuCoin не публикуют ликвидации — их в списке нет.')}</p></footer>`;
}

export function renderSummaryTables(sum: LiquidationSummary, width: number): Markup {
  const exchanges = liq.EXS.map(([id, name]): Row => {
    const mark = isFeedDown(sum, id) && html`<i class="dot net-off" role="img" title="${T('Нет связи с биржей')}"></i>`;
    return { ...(sum.byEx?.[id] ?? NONE), name: html`${liq.exIcon(id)}<b>${name}</b>${mark}` };
  });
  const coins = (sum.top ?? []).slice(0, TOP_COINS).map((coin): Row => ({
    ...coin,
    name: html`${liq.coinIcon(coin.sym)}<b class="ell">${coin.sym}</b><span class="hint">${num(coin.n, 0)}</span>`,
  }));
  const byExchange = table(exchanges, columns(T('Биржа'), sum, width), { cls: 'liq-tbl' });
  const byCoin = table(coins, columns(T('Монета'), sum, width), {
    cls: 'liq-tbl',
    press: ({ sym }) => html`data-coin="${sym}"`,
  });
  return html`${card(T('По биржам'), null, byExchange)}${coins.length > 0 && card(T('По монетам'), null, byCoin)}${keeping(sum)}`;
}
