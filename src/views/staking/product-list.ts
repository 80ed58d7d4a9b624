/**
 * The staking products that the exchange offers for the asset in the stake form. A click on a product copies its rate
 * and term into the form.
 */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { earn, type EarnProduct } from '../../market/rates/earn';
import { renderStakingWarning } from './staking-calculator';
import type { StakeEditorModel } from './stake-editor';
import { formatDayCount, joinWithMiddleDots, formatPercentWithTwoDecimals, formatCompactPercent } from './stake-texts';
import { formatShortQuantity, formatNumber } from '../../foundation/text/numbers';

/**
 * The cap applies to the products of one asset, after filtering.
 */
const MAX_PRODUCTS = 12;

/**
 * isFollowed marks the product that the draft currently takes its rate from. It is turned into
 * text because aria-pressed needs the word false spelled out. A sold-out product gets a class and
 * a remark but remains a working button.
 */
function renderProduct(product: EarnProduct, isFollowed: boolean): Markup {
  const { base, bonus, min, soldOut } = product;
  const title = joinWithMiddleDots(
    product.flex ? T('Гибкий') : formatDayCount(product.days),
    formatCompactPercent(product.apr),
    product.newUser && T('для новых'),
  );
  // A zero or missing bonus gives the plain base rate text; a base of 3 with a bonus of 5 names
  // both parts. The minimum is compared with null, so a minimum of 0 is still shown.
  const terms = joinWithMiddleDots(
    bonus ? T('база {b}% + бонус {x}%', { b: formatNumber(base, 2), x: formatNumber(bonus, 2) }) : T('базовая ставка'),
    min !== null && T('от {q}', { q: formatShortQuantity(min) }),
    soldOut && T('распродано'),
  );
  return html`<button type="button" class="row stk-line ${soldOut && 'stk-sold'}" data-product="${product.id}" aria-pressed="${String(isFollowed)}">
    <span><span class="row-t">${title}</span><span class="row-s">${terms}</span></span><span class="row-r"><b class="num pos">${formatPercentWithTwoDecimals(product.apr)}</b></span></button>`;
}

/**
 * The error is tested before the missing products, so a failed load shows its message rather than
 * the loading line.
 */
export function renderStakingProductList({ draft, products, errorText: failure }: StakeEditorModel): Markup {
  if (failure) return renderStakingWarning(T('Биржа не отдала ставки: {e}. Укажите процент вручную.', { e: failure }));
  if (!products) return html`<p class="stk-wait">${T('Загрузка ставок биржи…')}</p>`;
  const ticker = engine.asset(draft.asset)?.ticker ?? '';
  // Filtering comes before the cut, otherwise products of other coins could use up the 12 places.
  const coinProducts = earn.forCoin(products, ticker).slice(0, MAX_PRODUCTS);
  if (coinProducts.length === 0)
    return renderStakingWarning(T('На бирже нет стейкинга {t}. Укажите процент вручную.', { t: ticker }));
  // Without a chosen product the id on the right is undefined, and no row is pressed.
  return html`<div class="rows picks">${coinProducts.map((product) => renderProduct(product, product.id === draft.src?.id))}</div>`;
}
