/**
 * Renders the fields of the sheet for spot orders. Each choice has a value such as "side:buy", which names a property
 * of the order and its new value.
 */
import { engine } from '../../../diary/engine';
import type { AccountConnection } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { formatNumber, getPriceDecimals } from '../../../foundation/text/numbers';
import { localizeDecimalMark } from '../../../foundation/text/parse-number';
import { PREDEFINED_STABLECOINS } from '../../connection/coins';
import type { OpenOrder } from '../../connection/types';
import { convertQuantityToDecimalText, localizeDecimalText } from './amounts';
import { isAmountInQuoteCurrency, type SpotOrderDraft } from './order-request';
import { renderChoiceChips, renderSegmentedControl } from '../../../foundation/ui/choices';

const MAX_CHIPS = 12;

const toOptions = (codes: Iterable<string>) => [...codes].map((code) => [code, code] as const);

export function listCoinCodesHeldInDiary(connection: AccountConnection): string[] {
  const units = engine.qtyNow();
  return (engine.get()?.assets ?? []).flatMap(({ id, kind, api }) =>
    api?.ex === connection.ex && kind !== 'cash' && (units[id] ?? 0) > 0 ? api.code : [],
  );
}

export function getCoinQuantityInDiary(connection: AccountConnection, coinCode: string): number {
  const own = engine.get()?.assets.find(({ api }) => api?.ex === connection.ex && api.code === coinCode);
  const id = own?.id ?? (PREDEFINED_STABLECOINS.has(coinCode) ? coinCode : '');
  return engine.qtyNow()[id] ?? 0;
}

function renderChoice(
  draft: SpotOrderDraft,
  part: keyof SpotOrderDraft,
  offered: readonly (readonly [string, string])[],
  draw = renderSegmentedControl,
): Markup {
  const items = offered.map(([value, label]) => [`${part}:${value}`, label] as const);
  return draw(items, `${part}:${draft[part]}`, 'mode');
}

function renderAmountField(name: string, label: string, beside?: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}${beside}</span>
    <span class="in"><input class="num" data-f="${name}" aria-label="${label}" inputmode="decimal" data-sure placeholder="${localizeDecimalMark('0.00')}" autocomplete="off"></span></div>`;
}

function formatBalance(
  connection: AccountConnection,
  { code: c, quote: q }: SpotOrderDraft,
  price: number | undefined,
): string {
  const held = T('На счёте: {a} {c} · {b} {q}', {
    a: formatNumber(Number(convertQuantityToDecimalText(getCoinQuantityInDiary(connection, c))), 8),
    c,
    b: formatNumber(getCoinQuantityInDiary(connection, q), 2),
    q,
  });
  return price
    ? `${held} · ${T('цена ≈ {p} $', { p: formatNumber(price, price >= 1 ? 2 : Math.max(6, getPriceDecimals(price))) })}`
    : held;
}

export function renderOrderFields(
  connection: AccountConnection,
  draft: SpotOrderDraft,
  price: number | undefined,
): Markup {
  const coins = toOptions(listCoinCodesHeldInDiary(connection).slice(0, MAX_CHIPS));
  const { code: c, quote: q } = draft;
  const all = draft.side === 'sell' && html`<button type="button" class="mini" data-au="all">${T('Всё')}</button>`;
  const quotes = renderChoice(draft, 'quote', toOptions(PREDEFINED_STABLECOINS));
  const sides = renderChoice(draft, 'side', [
    ['buy', T('Купить')],
    ['sell', T('Продать')],
  ]);
  const types = renderChoice(draft, 'type', [
    ['market', T('По рынку')],
    ['limit', T('Лимитная')],
  ]);
  return html`<div class="api-pair"><label class="field"><span class="field-l">${T('Монета')}</span>
      <span class="in"><input data-f="code" placeholder="BTC" maxlength="15" autocomplete="off" autocapitalize="characters" spellcheck="false"></span></label>
      <div class="field"><span class="field-l">${T('За что')}</span>${quotes}</div></div>
    ${coins.length > 0 && html`<div class="api-choice">${renderChoice(draft, 'code', coins, renderChoiceChips)}</div>`}
    <div class="api-pair api-kinds">${sides}${types}</div>
    <div class="api-pair">${renderAmountField('amount', isAmountInQuoteCurrency(draft) ? T('Сумма, {q}', { q }) : T('Количество, {c}', { c }), all)}
      ${draft.type === 'limit' && renderAmountField('px', T('Цена, {q}', { q }))}</div>
    <p class="api-balance">${formatBalance(connection, draft, price)}</p>`;
}

export function renderOrderRow({ id, side, qty, inst, px }: OpenOrder): Markup {
  return html`<li><span><b>${side === 'buy' ? T('Купить') : T('Продать')} ${localizeDecimalText(qty)}</b> · ${inst}${px && ` · ${localizeDecimalText(px)}`}</span>
    <button type="button" class="btn sm" data-au="cancel" data-inst="${inst}" data-order="${id}">${T('Отменить')}</button></li>`;
}
