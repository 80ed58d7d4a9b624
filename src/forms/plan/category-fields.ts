/** The fields of the sheet in which a category is edited, and the category's value before and after the changes. */
import { toWholeCents } from '../../app/kit/format-money';
import { engine } from '../../diary/engine';
import type { Amounts } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { renderColorField } from '../fields/color-field';
import { type FormFields, renderOptionElements } from '../fields/form-fields';
import { NEW_ASSET_OPTION, ADD_PREFIX } from '../fields/select-options';
import { renderLabelAndValue } from '../removal/holdings-list';
import type { CompositionRow } from './composition-rows';
import { renderPlanRowDeleteButton } from './plan-controls';
import { getSignClass } from '../../foundation/helpers';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { sum } from '../../foundation/lists';

export interface CategoryDraft {
  label: string;
  color: string;
  /** The category's stored colour. The user can choose it in addition to the standard colours. */
  readonly ownColor: string;
  /** The units of each asset that the category held when the editor was opened. */
  readonly initialUnits: Readonly<Amounts>;
  readonly rows: CompositionRow[];
}

function renderRow({ asset, units, share }: CompositionRow, index: number, fields: FormFields): Markup {
  const choices = engine.activeAssets().map(({ id, ticker }) => ({ value: id, text: ticker }));
  choices.push({ value: NEW_ASSET_OPTION, text: ADD_PREFIX + T('Новый актив (биржа / TradingView)…') });
  const price = getLastKnownPriceOrZero(asset);
  return html`<li>${fields.select(units.id, T('Актив'), renderOptionElements(choices, asset, getAssetTickerOrId(asset)), asset)}
    ${units.field({ label: T('Количество'), hint: price > 0 ? `· ${formatUsd(price, true)}` : '' })}
    ${share.field({ label: T('Доля, %'), placeholder: '—' })}${renderPlanRowDeleteButton(index)}</li>`;
}

/** Shows the category's value before and after the changes. The new value is unknown while a quantity can't be read. */
function renderValueSummary({ initialUnits: opened, rows }: CategoryDraft): Markup {
  const before = sum(Object.entries(opened), ([id, units]) => units * getLastKnownPriceOrZero(id));
  const known = !rows.some(({ units }) => units.isUnreadable);
  const after = known
    ? sum(rows, ({ asset, units }) => Math.max(0, units.value ?? 0) * getLastKnownPriceOrZero(asset))
    : null;
  const difference = after === null ? null : after - before;
  return html`<dl class="slip">${renderLabelAndValue(T('Было'), formatMoney(before))}${renderLabelAndValue(T('Станет'), formatMoney(after))}
    ${renderLabelAndValue(T('Разница'), formatMoney(difference, 'USD', { sign: true }), getSignClass(toWholeCents(difference)))}</dl>`;
}

export function renderCategoryFields(draft: CategoryDraft, fields: FormFields): Markup {
  const { label, color, ownColor, rows } = draft;
  const listed = rows.map((row, index) => renderRow(row, index, fields));
  const aboutName = T(
    'Новое название получат история, операции, активы и план внутри категории. Повторный импорт Excel со старым названием попадёт в эту же категорию.',
  );
  return html`<div class="form">${fields.text('label', T('Название'), label)}${renderColorField(color, ownColor)}
    <h3 class="title">${T('Состав')}</h3>
    ${rows.length > 0 ? html`<ul class="cat-parts">${listed}</ul>` : html`<p class="sub">${T('Активов пока нет.')}</p>`}
    <button type="button" class="btn sm" data-add>${icon('plus')}${T('Добавить актив')}</button>
    <p class="hint">${T('Актива ещё нет — оставьте количество пустым и укажите его долю в категории.')}</p>${renderValueSummary(draft)}
    <p class="hint">${aboutName} ${T('Долю по плану меняет «Изменить план» в «Стратегии накопления».')}</p></div>`;
}
