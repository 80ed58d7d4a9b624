/** Handles the input, selections and clicks in the asset form. */
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import type { AssetEditor } from './editor';
import { bindFormEvents } from '../fields/editor';
import { NEW_CATEGORY } from '../fields/select-options';
import { promptForCategoryName } from '../category/ask-name';
import type { InstrumentMatch, InstrumentMarket } from './instrument-search';
import { hasFinePointer } from '../../foundation/ui/elements';

/** The fields of the asset itself. All others belong to its first purchase. */
const OWN: ReadonlySet<string> = new Set<keyof Asset>(['ticker', 'name', 'sym', 'tv']);

function write(editor: AssetEditor, field: HTMLInputElement): void {
  const key = field.dataset['f'] ?? '';
  if (key === 'query') editor.search.type(field.value);
  else if (OWN.has(key)) Object.assign(editor.asset, { [key]: field.value });
  else editor.entry.write(key, field);
}

async function nameCategory(editor: AssetEditor): Promise<void> {
  const name = await promptForCategoryName();
  if (name) editor.asset.cat = engine.categoryCalled(name).name;
  editor.draw();
}

function choose(editor: AssetEditor, key: string, value: string): void {
  if (key === 'pay') editor.entry.choosePay(editor.pays[Number(value.slice(1))]);
  else if (value === NEW_CATEGORY) void nameCategory(editor);
  else editor.asset.cat = value;
}

/**
 * Selects a search result and goes on to the quantity. On a phone the keyboard is hidden instead, to make room for the
 * form.
 */
function pickFound(editor: AssetEditor, match: InstrumentMatch): void {
  editor.pick(match);
  editor.draw();
  const next = editor.element.querySelector<HTMLElement>('[data-f="qty"]');
  if (hasFinePointer()) next?.focus({ preventScroll: true });
  else (document.activeElement as HTMLElement | null)?.blur();
  next?.scrollIntoView({ block: 'center' });
}

function press(editor: AssetEditor, button: HTMLElement): void {
  const { pick, market, color, unit, position, archived, do: action } = button.dataset;
  const { asset, entry, search } = editor;
  const match = pick && search.results()[Number(pick)];
  if (match) pickFound(editor, match);
  else if (market) editor.chooseMarket(market as InstrumentMarket);
  else if (color) asset.color = color;
  else if (unit) entry.chooseFeeUnit(unit === 'asset');
  else if (position !== undefined) editor.hasPosition = !editor.hasPosition;
  else if (archived !== undefined) asset.archived = !asset.archived;
  else if (action === 'now') entry.chooseNow();
}

/** Keyboard control of the search: Enter selects the first result, and the arrow keys move through the list. */
function walk(editor: AssetEditor, event: KeyboardEvent): void {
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
    write: (field) => write(editor, field),
    choose: (key, value) => choose(editor, key, value),
    press: (button) => press(editor, button),
  });
  editor.element.addEventListener('keydown', (event) => walk(editor, event));
}
