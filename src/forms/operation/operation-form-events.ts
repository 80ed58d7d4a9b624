import { engine } from '../../diary/engine';
import type { OperationType } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { type OperationDraft, getUnitsBeforeOperation, getUnitsInLedger } from '../draft/operation-draft';
import { bindFormEvents } from '../fields/form-editor';
import { NEW_ASSET_OPTION, NEW_CATEGORY_OPTION } from '../fields/select-options';
import { fetchAssetPriceInCurrency } from '../draft/fiat-deposit';
import { fetchPastClosingPriceNow } from '../draft/past-price';
import { promptForCategoryName } from '../category/prompt-for-category-name';
import type { OperationEditor } from './operation-editor';
import { EXTERNAL_FUNDS, listActiveStablecoinIds } from '../draft/payment';
import { toast } from '../../foundation/ui/toasts';

function showMissingQuoteToast(): void {
  toast(T('Нет котировки для этого актива'), 'err');
}

/**
 * The form fields that make a requested price or exchange rate out of date. If one of them changes during the request,
 * the response is ignored.
 */
const REQUEST_FIELDS = [
  'type',
  'asset',
  'd',
  'cur',
  'price',
  'rubRate',
] as const satisfies readonly (keyof OperationDraft)[];

/**
 * Fetches a price or an exchange rate for the form. Returns null and shows an error if there is none. Also returns
 * null, but shows no error, if the user has closed the form in the meantime, typed the value, or changed a field on
 * which the value depends.
 */
async function fetchForForm(
  editor: OperationEditor,
  fetchValue: (draft: OperationDraft) => Promise<number | null>,
): Promise<number | null> {
  const draftBefore = editor.getDisplayedDraft();
  const value = await fetchValue(draftBefore);
  const now = editor.getDisplayedDraft();
  const isSameRequest = REQUEST_FIELDS.every((key) => Object.is(now[key], draftBefore[key]));
  if (!isSameRequest || !editor.element.isConnected) return null;
  if (!value) showMissingQuoteToast();
  return value;
}

async function fillInMarketPrice(editor: OperationEditor): Promise<void> {
  const price = await fetchForForm(editor, async ({ asset, d }) => {
    await fetchPastClosingPriceNow(asset, d);
    return editor.getContext().offer(asset ?? '');
  });
  if (price) editor.operationFormValues.setMarketPrice(price);
  editor.draw();
}

async function fillInMarketRate(editor: OperationEditor): Promise<void> {
  const rate = await fetchForForm(editor, ({ asset, cur = 'RUB', d }) => fetchAssetPriceInCurrency(asset, cur, d));
  if (rate) editor.operationFormValues.setMarketRate(rate);
  editor.draw();
}

const BUTTON_ACTIONS = new Map<string, (editor: OperationEditor) => void>(
  Object.entries({
    market: (editor: OperationEditor) => void fillInMarketPrice(editor),
    rate: (editor: OperationEditor) => void fillInMarketRate(editor),
    all(editor: OperationEditor) {
      const draft = editor.getDisplayedDraft();
      const units =
        getUnitsBeforeOperation(editor.getContext(), draft.asset, draft.cat) -
        (draft.type === 'sell' ? engine.feeSplit(draft).a : 0);
      if (units > 0) editor.operationFormValues.setAmount('qty', units);
    },
    now: ({ operationFormValues: formValues }: OperationEditor) => formValues.chooseNow(),
  }),
);

function handleButton(editor: OperationEditor, button: HTMLElement): void {
  const { tab, cur, source, unit, flow, income, do: action } = button.dataset;
  const { typed } = editor.operationFormValues;
  if (tab) editor.operationFormValues.chooseType(tab as OperationType);
  else if (cur !== undefined) Object.assign(typed, cur ? { cur, qty: null } : { cur: undefined });
  else if (source) typed.source = source as OperationDraft['source'];
  else if (unit) editor.operationFormValues.chooseFeeUnit(unit === 'asset');
  else if (flow !== undefined) typed.asFlow = !typed.asFlow;
  else if (income !== undefined) typed.income = !editor.getDisplayedDraft().income;
  else BUTTON_ACTIONS.get(action ?? '')?.(editor);
}

async function createCategory(editor: OperationEditor, key: 'cat' | 'payCat'): Promise<void> {
  const name = await promptForCategoryName();
  if (name) {
    if (!engine.category(name) && !editor.newCategories.includes(name)) editor.newCategories.push(name);
    editor.operationFormValues.typed[key] = name;
    if (key === 'payCat' && (editor.operationFormValues.typed.fund ?? EXTERNAL_FUNDS) === EXTERNAL_FUNDS) {
      const context = editor.getContext();
      editor.operationFormValues.typed.fund =
        listActiveStablecoinIds(context)[0] ?? context.builtins[0] ?? EXTERNAL_FUNDS;
    }
  }
  editor.draw();
}

function createAsset(editor: OperationEditor, key: 'asset' | 'toAsset'): void {
  QZ.forms?.assetForm?.(
    null,
    (asset) => {
      editor.chooseAsset(key, asset.id);
      editor.draw();
    },
    { cat: editor.operationFormValues.typed.cat, noPosition: true },
  );
}

/** Selects a category. In a new correction, the selected asset is cleared if the category doesn't hold it. */
function chooseCategory(editor: OperationEditor, cat: string): void {
  const { typed } = editor.operationFormValues;
  const { before, edited } = editor.getContext();
  typed.cat = cat;
  if (typed.type === 'adjust' && !edited && !getUnitsInLedger(before, typed.asset, cat)) delete typed.asset;
}

function selectOption(editor: OperationEditor, key: string, value: string): void {
  if (value === NEW_ASSET_OPTION) createAsset(editor, key as 'asset' | 'toAsset');
  else if (value === NEW_CATEGORY_OPTION) void createCategory(editor, key === 'pay' ? 'payCat' : 'cat');
  else if (key === 'pay') editor.operationFormValues.choosePaymentSource(editor.paymentSources[Number(value.slice(1))]);
  else if (key === 'cat') chooseCategory(editor, value);
  else if (key === 'asset' || key === 'toAsset') editor.chooseAsset(key, value);
  else Object.assign(editor.operationFormValues.typed, { [key]: value });
}

export function bindOperationForm(editor: OperationEditor): void {
  bindFormEvents(editor, {
    onInput: (field) => editor.operationFormValues.write(field.dataset['f'] ?? '', field),
    onSelect: (key, value) => selectOption(editor, key, value),
    onClick: (button) => handleButton(editor, button),
  });
}
