/** Handles the input, selections and clicks in the operation form. */
import { engine } from '../../diary/engine';
import type { OperationType } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { type OperationDraft, held, heldIn } from '../draft/draft';
import { bindFormEvents } from '../fields/editor';
import { NEW_ASSET, NEW_CATEGORY } from '../fields/select-options';
import { fetchMarketRate } from '../draft/fiat-deposit';
import { ensurePastClose } from '../draft/past-price';
import { promptForCategoryName } from '../category/ask-name';
import type { OperationEditor } from './editor';
import { EXTERNAL_FUNDS, stableIds } from '../draft/payment';
import { toast } from '../../foundation/ui/toasts';
import { round } from '../../foundation/helpers';

function nothingKnown(): void {
  toast(T('Нет котировки для этого актива'), 'err');
}

/** If one of these fields changes during a request for a price, its result is no longer wanted. */
const ASKED_FOR = [
  'type',
  'asset',
  'd',
  'cur',
  'price',
  'rubRate',
] as const satisfies readonly (keyof OperationDraft)[];

/**
 * Fetches a value for the form. The result is ignored if the user has since typed the value, or changed what it depends
 * on.
 */
async function fromMarket(
  editor: OperationEditor,
  fetchValue: (draft: OperationDraft) => Promise<number | null>,
): Promise<number | null> {
  const draftBefore = editor.shown();
  const value = await fetchValue(draftBefore);
  const now = editor.shown();
  const isSameRequest = ASKED_FOR.every((key) => Object.is(now[key], draftBefore[key]));
  if (!isSameRequest || !editor.element.isConnected) return null;
  if (!value) nothingKnown();
  return value;
}

async function askPrice(editor: OperationEditor): Promise<void> {
  const price = await fromMarket(editor, async ({ asset, d }) => {
    await ensurePastClose(asset, d);
    return editor.ground().offer(asset ?? '');
  });
  if (price) editor.entry.setMarketPrice(price);
  editor.draw();
}

async function askRate(editor: OperationEditor): Promise<void> {
  const rate = await fromMarket(editor, ({ asset, cur = 'RUB', d }) => fetchMarketRate(asset, cur, d));
  if (rate) editor.entry.typed.rubRate = round(rate, 4) || rate;
  editor.draw();
}

const BUTTONS = new Map<string, (editor: OperationEditor) => void>(
  Object.entries({
    market: (editor: OperationEditor) => void askPrice(editor),
    rate: (editor: OperationEditor) => void askRate(editor),
    all(editor: OperationEditor) {
      const draft = editor.shown();
      const units =
        held(editor.ground(), draft.asset, draft.cat) - (draft.type === 'sell' ? engine.feeSplit(draft).a : 0);
      if (units > 0) editor.entry.set('qty', units);
    },
    now: ({ entry }: OperationEditor) => entry.chooseNow(),
  }),
);

function press(editor: OperationEditor, button: HTMLElement): void {
  const { tab, cur, source, unit, flow, income, do: action } = button.dataset;
  const { typed } = editor.entry;
  if (tab) editor.entry.chooseType(tab as OperationType);
  else if (cur !== undefined) Object.assign(typed, cur ? { cur, qty: null } : { cur: undefined });
  else if (source) typed.source = source as OperationDraft['source'];
  else if (unit) editor.entry.chooseFeeUnit(unit === 'asset');
  else if (flow !== undefined) typed.asFlow = !typed.asFlow;
  else if (income !== undefined) typed.income = !editor.shown().income;
  else BUTTONS.get(action ?? '')?.(editor);
}

async function nameCategory(editor: OperationEditor, key: 'cat' | 'payCat'): Promise<void> {
  const name = await promptForCategoryName();
  if (name) {
    if (!engine.category(name) && !editor.fresh.includes(name)) editor.fresh.push(name);
    editor.entry.typed[key] = name;
    if (key === 'payCat' && (editor.entry.typed.fund ?? EXTERNAL_FUNDS) === EXTERNAL_FUNDS) {
      const context = editor.ground();
      editor.entry.typed.fund = stableIds(context)[0] ?? context.builtins[0] ?? EXTERNAL_FUNDS;
    }
  }
  editor.draw();
}

function makeAsset(editor: OperationEditor, key: 'asset' | 'toAsset'): void {
  QZ.forms?.assetForm?.(
    null,
    (asset) => {
      editor.entry.typed[key] = asset.id;
      if (key === 'asset') editor.updatePriceForAsset();
      editor.draw();
    },
    { cat: editor.entry.typed.cat, noPosition: true },
  );
}

/**
 * A correction is about an asset that the category holds, so the selected asset is cleared if the new category doesn't
 * have it.
 */
function chooseCategory(editor: OperationEditor, cat: string): void {
  const { typed } = editor.entry;
  const { before, edited } = editor.ground();
  typed.cat = cat;
  if (typed.type === 'adjust' && !edited && !heldIn(before, typed.asset, cat)) delete typed.asset;
}

function choose(editor: OperationEditor, key: string, value: string): void {
  if (value === NEW_ASSET) makeAsset(editor, key as 'asset' | 'toAsset');
  else if (value === NEW_CATEGORY) void nameCategory(editor, key === 'pay' ? 'payCat' : 'cat');
  else if (key === 'pay') editor.entry.choosePay(editor.pays[Number(value.slice(1))]);
  else if (key === 'cat') chooseCategory(editor, value);
  else Object.assign(editor.entry.typed, { [key]: value });
  if (key === 'asset' && value !== NEW_ASSET) editor.updatePriceForAsset();
}

export function bindOperationForm(editor: OperationEditor): void {
  bindFormEvents(editor, {
    write: (field) => editor.entry.write(field.dataset['f'] ?? '', field),
    choose: (key, value) => choose(editor, key, value),
    press: (button) => press(editor, button),
  });
}
