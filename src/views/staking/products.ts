/** The exchange's staking products for the selected asset. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { earn, type EarnProduct } from '../../market/rates/earn';
import { renderStakingWarning } from './calculator';
import type { StakeEditor } from './editor';
import { days, joinNonEmpty, formatPercentValue, rate } from './words';
import { fmtQtyShort, num } from '../../foundation/text/numbers';

/**
 * Whatever order forCoin returns decides which 12 products are kept; the rest can't be picked from
 * this list.
 */
const MOST = 12;

/**
 * The button carries the product id in data-product, the kind of id that selectProduct in the
 * editor looks up. A flexible product is named as such, and its days are not shown.
 */
function productRow(product: EarnProduct, isFollowed: boolean): Markup {
  const { base, bonus, min, soldOut } = product;
  const title = joinNonEmpty(
    product.flex ? T('Гибкий') : days(product.days),
    rate(product.apr),
    product.newUser && T('для новых'),
  );
  const terms = joinNonEmpty(
    bonus ? T('база {b}% + бонус {x}%', { b: num(base, 2), x: num(bonus, 2) }) : T('базовая ставка'),
    min !== null && T('от {q}', { q: fmtQtyShort(min) }),
    soldOut && T('распродано'),
  );
  return html`<button type="button" class="row stk-line ${soldOut && 'stk-sold'}" data-product="${product.id}" aria-pressed="${String(isFollowed)}">
    <span><span class="row-t">${title}</span><span class="row-s">${terms}</span></span><span class="row-r"><b class="num pos">${formatPercentValue(product.apr)}</b></span></button>`;
}

/**
 * A failed loadProducts leaves products at null, so failure has to be tested first or the list
 * would seem to load forever. A new attempt clears failure and brings the loading line back.
 */
export function renderProductList({ draft, products, failure }: StakeEditor): Markup {
  if (failure) return renderStakingWarning(T('Биржа не отдала ставки: {e}. Укажите процент вручную.', { e: failure }));
  if (!products) return html`<p class="stk-wait">${T('Загрузка ставок биржи…')}</p>`;
  const ticker = engine.asset(draft.asset)?.ticker ?? '';
  const coinProducts = earn.forCoin(products, ticker).slice(0, MOST);
  // An empty result means that loading worked but nothing matches the ticker, which is why it has
  // a message of its own.
  if (coinProducts.length === 0)
    return renderStakingWarning(T('На бирже нет стейкинга {t}. Укажите процент вручную.', { t: ticker }));
  // The pressed row follows draft.src, so choosing another asset, which clears it, also releases
  // the row.
  return html`<div class="rows picks">${coinProducts.map((product) => productRow(product, product.id === draft.src?.id))}</div>`;
}
