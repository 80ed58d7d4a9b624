import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import type { AssetEditor } from './asset-editor';
import { bindFormEvents } from '../fields/form-editor';
import { NEW_CATEGORY_OPTION } from '../fields/select-options';
import { promptForCategoryName } from '../category/prompt-for-category-name';
import type { InstrumentMatch, InstrumentMarket } from './instrument-search';
import { hasFinePointer } from '../../foundation/ui/elements';

/** The text fields of the asset itself, as opposed to those of its first purchase. */
const ASSET_FIELDS: ReadonlySet<string> = new Set<keyof Asset>(['ticker', 'name', 'sym', 'tv']);

function writeField(editor: AssetEditor, field: HTMLInputElement): void {
  const key = field.dataset['f'] ?? '';
  if (key === 'query') editor.search.setQuery(field.value);
  else if (ASSET_FIELDS.has(key)) Object.assign(editor.asset, { [key]: field.value });
  else editor.operationFormValues.write(key, field);
}

async function createCategory(editor: AssetEditor): Promise<void> {
  const name = await promptForCategoryName();
  if (name) editor.asset.cat = engine.categoryCalled(name).name;
  editor.draw();
}

function selectOption(editor: AssetEditor, key: string, value: string): void {
  if (key === 'pay') editor.operationFormValues.choosePaymentSource(editor.paymentSources[Number(value.slice(1))]);
  else if (value === NEW_CATEGORY_OPTION) void createCategory(editor);
  else editor.asset.cat = value;
}

/**
 * Selects a search result and moves the focus to the quantity. On a touchscreen the keyboard is hidden instead, to make
 * room for the form.
 */
function pickMatch(editor: AssetEditor, match: InstrumentMatch): void {
  editor.pickInstrument(match);
  editor.draw();
  const next = editor.element.querySelector<HTMLElement>('[data-f="qty"]');
  if (hasFinePointer()) next?.focus({ preventScroll: true });
  else (document.activeElement as HTMLElement | null)?.blur();
  next?.scrollIntoView({ block: 'center' });
}

function handleButton(editor: AssetEditor, button: HTMLElement): void {
  const { pick, market, color, unit, position, archived, do: action } = button.dataset;
  const { asset, operationFormValues: formValues, search } = editor;
  const match = pick && search.getResults()[Number(pick)];
  if (match) pickMatch(editor, match);
  else if (market) editor.chooseMarket(market as InstrumentMarket);
  else if (color) asset.color = color;
  else if (unit) formValues.chooseFeeUnit(unit === 'asset');
  else if (position !== undefined) editor.hasPosition = !editor.hasPosition;
  else if (archived !== undefined) asset.archived = !asset.archived;
  else if (action === 'now') formValues.chooseNow();
}

/**
 * Handles the keys of the search: Enter in the search field selects the first result, and the up and down keys move
 * through the list.
 */
function handleSearchKeys(editor: AssetEditor, event: KeyboardEvent): void {
  const rows = [...editor.element.querySelectorAll<HTMLElement>('[data-pick]')];
  const index = rows.indexOf(event.target as HTMLElement);
  const inSearch = (event.target as HTMLElement).dataset['f'] === 'query';
  if (!inSearch && index < 0) return;
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (step !== undefined)
    (rows[index + step] ?? editor.element.querySelector<HTMLElement>('[data-f="query"]'))?.focus();
  else if (event.key === 'Enter' && inSearch) rows[0]?.click();
  else return;
  event.preventDefault();
}

export function bindAssetForm(editor: AssetEditor): void {
  bindFormEvents(editor, {
    onInput: (field) => writeField(editor, field),
    onSelect: (key, value) => selectOption(editor, key, value),
    onClick: (button) => handleButton(editor, button),
  });
  editor.element.addEventListener('keydown', (event) => handleSearchKeys(editor, event));
}
