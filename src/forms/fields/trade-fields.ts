/** How much was traded at which price, the fee, and the money: an operation and the first purchase of an asset share them. */
import { T } from '../../foundation/i18n';
import { html, type Markup, type Part } from '../../foundation/text/markup';
import { looksBoughtEarlier } from '../draft/bought-earlier';
import type { Draft, OperationContext } from '../draft/draft';
import { autoMark, type Choice, options } from './fields';
import type { FormView } from './form-view';
import { derivedOf, type Linked } from '../draft/linked-sum';
import { NEW_CATEGORY } from './lists';
import { decimals, fmtIn, type Format, fmtPx } from './number-text';
import { OUTSIDE, type PayChoice, paidInCoins, payCatOf } from '../draft/payment';
import { tickerOf } from '../draft/tickers';
import { num } from '../../foundation/text/numbers';

/** Under the date of a purchase. */
export function earlierNote(ground: OperationContext, draft: Draft): Part {
  return looksBoughtEarlier(ground, draft) && html`<p class="hint">${T('Купили раньше? Укажите день покупки.')}</p>`;
}

interface EquationOptions {
  labels: Record<Linked, string>;
  /** Buttons in the lines of the labels. */
  more?: Partial<Record<Linked, Part>>;
  /** What an empty price stands for. */
  price?: string;
}

/** Quantity × price = sum, as one equation. */
export function equation({ fields, draft, order }: FormView, { labels, more = {}, price }: EquationOptions): Markup {
  const derived = derivedOf(order);
  const amount = (key: Linked, format: Format, placeholder?: string): Markup => {
    const auto = key === derived;
    return fields.amount(key, labels[key], draft[key], {
      format,
      placeholder,
      auto,
      more: [more[key], autoMark(auto)],
    });
  };
  return html`<div class="eq">${amount('qty', fmtIn)}<i>×</i>${amount('price', fmtPx, price)}<i>=</i>${amount('sum', decimals(2))}</div>`;
}

/** Is the fee counted in the money of the trade, or in the asset itself? */
function unitSwitch(draft: Draft, ticker: string): Markup {
  const inAsset = draft.feeIn === 'asset';
  const money = paidInCoins(draft) ? tickerOf(draft.fund) : '$';
  const units = [
    ['money', money, !inAsset],
    ['asset', ticker || T('актив'), inAsset],
  ] as const;
  const buttons = units.map(
    ([unit, text, on]) =>
      html`<button type="button" class="${on && 'active'}" aria-pressed="${String(on)}" data-unit="${unit}">${text}</button>`,
  );
  return html`<span class="unit-sw" role="group">${buttons}</span>`;
}

function moneyField({ fields, ground, draft, pays }: FormView, from: string): Markup {
  const { catsOn } = ground;
  const selling = draft.type === 'sell';
  const text = ({ cat, coin, units }: PayChoice): string => {
    const [t, b] = [tickerOf(coin), num(units)];
    if (catsOn) return `${T(cat ?? '')} · ${t} (${b})`;
    return T(selling ? 'Зачислить в {t} ({b})' : from, { t, b });
  };
  const choices: Choice[] = pays.map((choice, place) => ({ value: `p${place}`, text: text(choice) }));
  if (selling && catsOn) choices.push({ value: NEW_CATEGORY, text: `＋ ${T('Новая категория…')}` });
  choices.push({ value: OUTSIDE, text: T(selling ? 'Вывести из портфеля' : 'Внешние средства (пополнение портфеля)') });
  const payer = payCatOf(ground, draft);
  const chosen = pays.findIndex(({ cat, coin }) => coin === draft.fund && (!catsOn || cat === payer));
  const value = paidInCoins(draft) ? `p${chosen}` : OUTSIDE;
  return fields.select('pay', T(selling ? 'Куда зачислить' : 'Источник средств'), options(choices, value), value);
}

/** The fee and the money. `from`: how a coin of no category is offered for a purchase. */
export function feeAndMoney(view: FormView, ticker: string, from = 'Списать {t} ({b})'): Markup {
  const { fields, draft } = view;
  const format = decimals(draft.feeIn === 'asset' ? 8 : 4);
  const fee = fields.amount('fee', T('Комиссия'), draft.fee, { format, more: unitSwitch(draft, ticker) });
  return html`<div class="src">${fee}${moneyField(view, from)}</div>`;
}
