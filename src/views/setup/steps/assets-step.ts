/** The step in which the user enters the assets and the cash that they already have. */
import { app } from '../../../app/app';
import { formatMoneyInCurrency } from '../../../app/kit/format-money';
import { isUsdUsdtOrUnspecified } from '../../../diary/document/currencies';
import { engine } from '../../../diary/engine';
import { UNIT_EPSILON } from '../../../diary/ledger/allocation';
import type { Asset, Operation } from '../../../diary/types';
import { forms } from '../../../forms/forms';
import { T } from '../../../foundation/i18n';
import { renderAssetIcon, icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { STARTING_CASH_ASSET } from '../starting-deposit';
import { renderBackAndNextButtons, renderSetupStepButton, renderSetupStepHeading } from '../step-markup';
import type { SetupStep } from '../setup-wizard';
import { formatNumber } from '../../../foundation/text/numbers';

function renderAssetRow(asset: Asset, quantity: number): Markup {
  const units = formatNumber(quantity, 8, { trim: true });
  return html`<button type="button" class="row as" data-do="asset" data-of="${asset.id}">${renderAssetIcon(asset)}
    <span><span class="row-t">${asset.ticker}</span><span class="row-s ell">${asset.name} · ${T(asset.cat)}</span></span><span class="row-r"><b class="num">${units}</b></span></button>`;
}

/**
 * Renders the list of the diary's assets with their units. `deposit` is the amount from the step's separate cash field
 * and isn't counted. A cash asset without any other units is left out.
 */
function renderHeldAssets(deposit: Operation | null): Markup {
  const getUnits = ({ id }: Asset): number =>
    (engine.qtyNow()[id] ?? 0) - (deposit?.asset === id ? (deposit.qty ?? 0) : 0);
  const heldAssets = engine.activeAssets().filter((asset) => asset.kind !== 'cash' || getUnits(asset) > UNIT_EPSILON);
  return heldAssets.length > 0
    ? html`<div class="rows">${heldAssets.map((asset) => renderAssetRow(asset, getUnits(asset)))}</div>`
    : html`<div class="setup-empty">${icon('assets')}${T('Пока пусто')}</div>`;
}

/** Renders the entered dollar amount in the display currency. Renders nothing if that is the dollar or USDT. */
function renderConvertedAmount(dollars: number | null): MarkupPart {
  const currency = app.displayCur();
  if (isUsdUsdtOrUnspecified(currency)) return null;
  // The computed diary has no bitcoin price while the diary is empty, so the live price is used.
  const bitcoin = currency === 'BTC' && app.prices['__BTC']?.p;
  const rate = bitcoin ? 1 / bitcoin : engine.rate(currency);
  // The line is always rendered, so that the content below doesn't move when an amount is typed or the rate arrives.
  const convertedText = rate ? `≈ ${formatMoneyInCurrency(currency, (dollars || 0) * rate)}` : '\u00a0';
  return html`<p class="setup-worth num" role="status">${convertedText}</p>`;
}

export const assetsStep: SetupStep = {
  renderBody({ cashField: cash, deposit }) {
    const label = T('Деньги для покупок в «{c}»', { c: T(engine.fundName()) });
    return html`${renderSetupStepHeading(T('Что у вас уже есть'), T('Добавьте активы с количеством и ценой покупки — с ними посчитается доход. Поиск по биржам и TradingView: крипта, акции, фонды, металлы. Можно пропустить и добавить потом.'))}
      ${renderHeldAssets(deposit)}${renderSetupStepButton('add', html`${icon('plus')}${T('Добавить актив')}`)}
      <div class="field setup-cash"><label class="field-l" for="${cash.id}">${label}</label>${cash.renderInput({ label, unit: STARTING_CASH_ASSET })}${renderConvertedAmount(cash.value)}
      <p class="hint">${T('Внесётся как пополнение — это не доход. Покупки потом можно оплачивать из фонда.')}</p></div>`;
  },
  renderFooter: () => renderBackAndNextButtons(T('Готово')),
  handlers: {
    asset: (_, id) => forms.assetDetail(id),
    add: ({ frame }) => forms.assetForm(null, frame.draw, { heldBefore: true }),
  },
};
