/** The columns of the table with the hundred largest coins: their cells, and the values by which they are sorted. */
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatLargeCoinQuantity, formatLargeDollars } from '../../market/datasets/texts';
import type { TopCoin } from '../../market/datasets/types';
import type { TableColumn } from './kit/table';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { formatNumber, formatPercent } from '../../foundation/text/numbers';

const SPARKLINE_SIZE = { width: 120, height: 36, margin: 2 };

const renderImage = (url: string): Markup =>
  html`<img alt="" loading="lazy" referrerpolicy="no-referrer" src="${url}" data-of="${url}" data-err="hide">`;

function renderCoinName({ n, s, logo }: TopCoin): Markup {
  const logoElement = logo ? renderImage(logo) : html`<span class="coin sm" aria-hidden="true">${s.slice(0, 1)}</span>`;
  return html`<span class="as-n" title="${n} · ${s}">${logoElement}<span><b class="ell">${n}</b><small>${s}</small></span></span>`;
}

function renderChange(fraction: number | null): MarkupPart {
  if (fraction === null) return '—';
  const [className, arrow] = fraction >= 0 ? ['pos', '▲'] : ['neg', '▼'];
  return html`<span class="${className}"><i class="mk-arrow">${arrow}</i>\u00a0${formatPercent(Math.abs(fraction), 2, false)}</span>`;
}

function renderWithTooltip(text: string, fullText: string): MarkupPart {
  return html`<span title="${fullText}">${text}</span>`;
}

function renderDollars(value: number | null): MarkupPart {
  return value === null ? '—' : renderWithTooltip(formatLargeDollars(value), formatMoney(value, 'USD', { dec: 0 }));
}

function renderVolume({ v, p, s }: TopCoin): MarkupPart {
  return [renderDollars(v), v !== null && p && html`<small>${formatLargeCoinQuantity(v / p)}\u00a0${s}</small>`];
}

function renderWeekSparkline({ spark = [], sparkImg, c7 }: TopCoin): Markup {
  const className = (c7 ?? 0) >= 0 ? 'pos' : 'neg';
  if (spark.length <= 2)
    return sparkImg
      ? html`<span class="spark ${className}">${renderImage(sparkImg)}</span>`
      : html`<span class="hint">—</span>`;
  const { width, height, margin } = SPARKLINE_SIZE;
  const [lowest, highest] = [Math.min(...spark), Math.max(...spark)];
  const points = spark.map((price, i) => {
    const level = highest > lowest ? (price - lowest) / (highest - lowest) : 0.5;
    return `${((i / (spark.length - 1)) * width).toFixed(1)},${(height - margin - level * (height - 2 * margin)).toFixed(1)}`;
  });
  return html`<span class="spark ${className}"><svg viewBox="0 0 ${width} ${height}" preserveAspectRatio="none" aria-hidden="true"><polyline class="l" points="${points.join(' ')}"></polyline></svg></span>`;
}

function createColumn(
  key: keyof Omit<TopCoin, 'spark' | 'sparkImg'>,
  header: string,
  cell: (coin: TopCoin) => MarkupPart,
): TableColumn<TopCoin> {
  return { key, head: header, cell, value: (coin) => coin[key], isAscendingFirst: key === 'r' || key === 'n' };
}

export function createTopCoinColumns(): TableColumn<TopCoin>[] {
  return [
    createColumn('r', '#', ({ r }) => r),
    createColumn('n', T('Имя'), renderCoinName),
    createColumn('p', T('Цена'), ({ p }) => formatUsd(p)),
    createColumn('c1', T('1ч %'), ({ c1 }) => renderChange(c1)),
    createColumn('c24', T('24ч %'), ({ c24 }) => renderChange(c24)),
    createColumn('c7', T('7д %'), ({ c7 }) => renderChange(c7)),
    createColumn('cap', T('Рыночная капитализация'), ({ cap }) => renderDollars(cap)),
    createColumn('v', T('Объём (24ч)'), renderVolume),
    createColumn('sup', T('Оборотное предложение'), ({ sup, s }) =>
      sup === null
        ? '—'
        : renderWithTooltip(`${formatLargeCoinQuantity(sup)}\u00a0${s}`, `${formatNumber(sup, 0)}\u00a0${s}`),
    ),
    { key: 'spark', head: T('Последние 7 дней'), cell: renderWeekSparkline },
  ];
}
