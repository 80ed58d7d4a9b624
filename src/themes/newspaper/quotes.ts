/** The newspaper's texts about the user's assets: the ticker, and the line below the total. */
import type { AssetRow } from '../../diary/figures/asset-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { formatPrice, formatNumber, formatPercent } from '../../foundation/text/numbers';

export type QuotedAsset = Pick<AssetRow, 'id' | 'p' | 'v' | 'pricePct'> & {
  asset: Pick<AssetRow['asset'], 'kind' | 'ticker'>;
};

/**
 * A price change that is no larger than this fraction isn't named below the total, and a fall of this size isn't
 * coloured in the ticker.
 */
const NOTABLE = 0.0005;
const MOST_QUOTES = 8;

const nameOf = ({ id, asset }: QuotedAsset): string => asset.ticker || id;
const traded = (rows: readonly QuotedAsset[]): QuotedAsset[] => rows.filter(({ asset }) => asset.kind === 'market');

/**
 * Returns a line that names the assets whose prices have risen and fallen most today, or says that prices have hardly
 * changed. The line is empty while no change is known.
 */
export function describeLeaders(rows: readonly QuotedAsset[]): string {
  const moves = traded(rows)
    .flatMap((row) => (row.pricePct !== null && Number.isFinite(row.pricePct) ? [{ row, change: row.pricePct }] : []))
    .toSorted((a, b) => b.change - a.change);
  const [leader, laggard] = [moves[0], moves.at(-1)];
  if (!leader || !laggard) return '';
  const words = ({ row, change }: typeof leader) => ({ a: nameOf(row), p: formatPercent(change) });
  const news = [
    leader.change > NOTABLE && T('{a} во главе роста, {p}', words(leader)),
    laggard.change < -NOTABLE && T('{a} отстаёт, {p}', words(laggard)),
  ];
  return news.filter(Boolean).join(' · ') || T('Котировки почти без перемен');
}

function priceText(price: number): string {
  return price < 0.001 ? formatPrice(price) : formatNumber(price, price >= 1000 ? 0 : price >= 1 ? 2 : 4);
}

function quote(row: QuotedAsset, place: number): Markup {
  const change = row.pricePct;
  const move =
    change !== null &&
    html` <span class="${change < -NOTABLE && 'neg'}">${change < 0 ? '▼' : '▲'}${formatNumber(Math.abs(change) * 100, 1)}</span>`;
  return html`${place > 0 && html`<i>·</i>`}<span><b>${nameOf(row)}</b> ${priceText(row.p)}${move}</span>`;
}

export function renderTickerTape(rows: readonly QuotedAsset[]): Markup {
  const largest = traded(rows)
    .filter(({ p }) => p > 0)
    .toSorted((a, b) => b.v - a.v)
    .slice(0, MOST_QUOTES);
  return largest.length > 0 ? html`${largest.map(quote)}` : html`${T('котировки загружаются…')}`;
}
