/** The columns of the table with the largest coins. */
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { fQty, fUsd } from '../../market/documents/texts';
import type { TopCoin } from '../../market/documents/types';
import type { TableColumn } from './kit/table';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { num, pct } from '../../foundation/text/numbers';

const LINE = { width: 120, height: 36, margin: 2 };

const picture = (url: string): Markup =>
  html`<img alt="" loading="lazy" referrerpolicy="no-referrer" src="${url}" data-of="${url}" data-err="hide">`;

function named({ n, s, logo }: TopCoin): Markup {
  const logoElement = logo ? picture(logo) : html`<span class="coin sm" aria-hidden="true">${s.slice(0, 1)}</span>`;
  return html`<span class="as-n" title="${n} · ${s}">${logoElement}<span><b class="ell">${n}</b><small>${s}</small></span></span>`;
}

function change(fraction: number | null): MarkupPart {
  if (fraction === null) return '—';
  const [className, arrow] = fraction >= 0 ? ['pos', '▲'] : ['neg', '▼'];
  return html`<span class="${className}"><i class="mk-arrow">${arrow}</i>\u00a0${pct(Math.abs(fraction), 2, false)}</span>`;
}

function inFull(text: string, fullText: string): MarkupPart {
  return html`<span title="${fullText}">${text}</span>`;
}

function dollars(value: number | null): MarkupPart {
  return value === null ? '—' : inFull(fUsd(value), formatMoney(value, 'USD', { dec: 0 }));
}

function volume({ v, p, s }: TopCoin): MarkupPart {
  return [dollars(v), v !== null && p && html`<small>${fQty(v / p)}\u00a0${s}</small>`];
}

function week({ spark = [], sparkImg, c7 }: TopCoin): Markup {
  const className = (c7 ?? 0) >= 0 ? 'pos' : 'neg';
  if (spark.length <= 2)
    return sparkImg
      ? html`<span class="spark ${className}">${picture(sparkImg)}</span>`
      : html`<span class="hint">—</span>`;
  const { width, height, margin } = LINE;
  const [lowest, highest] = [Math.min(...spark), Math.max(...spark)];
  const points = spark.map((price, i) => {
    const level = highest > lowest ? (price - lowest) / (highest - lowest) : 0.5;
    return `${((i / (spark.length - 1)) * width).toFixed(1)},${(height - margin - level * (height - 2 * margin)).toFixed(1)}`;
  });
  return html`<span class="spark ${className}"><svg viewBox="0 0 ${width} ${height}" preserveAspectRatio="none" aria-hidden="true"><polyline class="l" points="${points.join(' ')}"></polyline></svg></span>`;
}

function column(
  key: keyof Omit<TopCoin, 'spark' | 'sparkImg'>,
  header: string,
  cell: (coin: TopCoin) => MarkupPart,
): TableColumn<TopCoin> {
  return { key, head: header, cell, value: (coin) => coin[key], rising: key === 'r' || key === 'n' };
}

export function createTopCoinColumns(): TableColumn<TopCoin>[] {
  return [
    column('r', '#', ({ r }) => r),
    column('n', T('Имя'), named),
    column('p', T('Цена'), ({ p }) => formatUsd(p)),
    column('c1', T('1ч %'), ({ c1 }) => change(c1)),
    column('c24', T('24ч %'), ({ c24 }) => change(c24)),
    column('c7', T('7д %'), ({ c7 }) => change(c7)),
    column('cap', T('Рыночная капитализация'), ({ cap }) => dollars(cap)),
    column('v', T('Объём (24ч)'), volume),
    column('sup', T('Оборотное предложение'), ({ sup, s }) =>
      sup === null ? '—' : inFull(`${fQty(sup)}\u00a0${s}`, `${num(sup, 0)}\u00a0${s}`),
    ),
    { key: 'spark', head: T('Последние 7 дней'), cell: week },
  ];
}
