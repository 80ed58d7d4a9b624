/** What the person holds already. */
import { app } from '../../../app/app';
import { moneyIn } from '../../../app/kit/money-shown';
import { isDollar } from '../../../diary/document/currencies';
import { engine } from '../../../diary/engine';
import { DUST } from '../../../diary/ledger/allocation';
import type { Asset, Op } from '../../../diary/types';
import { forms } from '../../../forms/forms';
import { T } from '../../../foundation/i18n';
import { coin, icon } from '../../../foundation/icons';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { CASH } from '../cash';
import { backAndOn, button, heading } from '../pieces';
import type { Screen } from '../wizard';
import { num } from '../../../foundation/text/numbers';

function line(asset: Asset, quantity: number): Markup {
  const units = num(quantity, 8, { trim: true });
  return html`<button type="button" class="row as" data-do="asset" data-of="${asset.id}">${coin(asset)}
    <span><span class="row-t">${asset.ticker}</span><span class="row-s ell">${asset.name} · ${T(asset.cat)}</span></span><span class="row-r"><b class="num">${units}</b></span></button>`;
}

/** The money of the field below stands there. */
function held(entered: Op | null): Markup {
  const units = ({ id }: Asset): number =>
    (engine.qtyNow()[id] ?? 0) - (entered?.asset === id ? (entered.qty ?? 0) : 0);
  const list = engine.activeAssets().filter((asset) => asset.kind !== 'cash' || units(asset) > DUST);
  return list.length > 0
    ? html`<div class="rows">${list.map((asset) => line(asset, units(asset)))}</div>`
    : html`<div class="setup-empty">${icon('assets')}${T('Пока пусто')}</div>`;
}

/** Dollars are counted, and few think in them: what they come to in the money that was chosen. */
function inChosenMoney(dollars: number | null): Part {
  const cur = app.displayCur();
  if (isDollar(cur)) return null;
  // An empty diary knows no price of bitcoin.
  const bitcoin = cur === 'BTC' && app.prices['__BTC']?.p;
  const units = bitcoin ? 1 / bitcoin : engine.rate(cur);
  // The line is there before anything is typed or the rate is known: nothing under it moves.
  const worth = units ? `≈ ${moneyIn(cur, (dollars || 0) * units)}` : '\u00a0';
  return html`<p class="setup-worth num" role="status">${worth}</p>`;
}

export const assets: Screen = {
  body({ cash, deposit }) {
    const label = T('Деньги для покупок в «{c}»', { c: T(engine.fundName()) });
    return html`${heading(T('Что у вас уже есть'), T('Добавьте активы с количеством и ценой покупки — с ними посчитается доход. Поиск по биржам и TradingView: крипта, акции, фонды, металлы. Можно пропустить и добавить потом.'))}
      ${held(deposit)}${button('add', html`${icon('plus')}${T('Добавить актив')}`)}
      <div class="field setup-cash"><label class="field-l" for="${cash.id}">${label}</label>${cash.box({ label, unit: CASH })}${inChosenMoney(cash.value)}
      <p class="hint">${T('Внесётся как пополнение — это не доход. Покупки потом можно оплачивать из фонда.')}</p></div>`;
  },
  foot: () => backAndOn(T('Готово')),
  presses: {
    asset: (_, id) => forms.assetDetail(id),
    add: ({ frame }) => forms.assetForm(null, frame.draw, { heldBefore: true }),
  },
};
