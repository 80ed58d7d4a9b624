/** Fills and saves the app's forms for operations. An open form looks up the prices that the user leaves out. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';
import type { Operation } from '../../src/diary/types';
import { AssetEditor } from '../../src/forms/asset/asset-editor';
import { getBuiltinStablecoinTicker, listMissingStablecoinOptions } from '../../src/forms/draft/built-in-stablecoins';
import { type OperationDraft, isAmountField } from '../../src/forms/draft/operation-draft';
import type { OperationFormValues } from '../../src/forms/fields/operation-form-values';
import { OperationEditor } from '../../src/forms/operation/operation-editor';
import { storeOperation } from '../../src/forms/operation/store-operation';
import { createDraftFromOperation } from '../../src/forms/operation/stored-draft';
import type { Sheet } from '../../src/foundation/ui/sheets/sheets';
import { createDomStub } from './dom-stub';

export type TypedFields = Partial<OperationDraft>;

export interface OperationForm {
  /** Returns the stored operation, or the reason why the form refuses to save it. */
  save(): string | Operation;
}

const createFormElement = (): HTMLElement => createDomStub() as HTMLElement;

function fillForm(entry: OperationFormValues, typed: TypedFields): void {
  const { d, ...fields } = typed;
  if (d) entry.chooseDay(d);
  for (const [key, value] of Object.entries(fields)) {
    if (!isAmountField(key)) Object.assign(entry.typed, { [key]: value });
    else if (value != null) entry.setAmount(key, value as number);
  }
}

function createForm(editor: OperationEditor, typed: TypedFields): OperationForm {
  fillForm(editor.operationFormValues, typed);
  editor.draw();
  return {
    save() {
      const { op, problem } = editor.buildOperation();
      editor.stopListening();
      if (!op) return problem.text ?? `short of ${JSON.stringify(problem.short)}`;
      const stored = storeOperation(op, editor.newCategories);
      void app.afterDataChange();
      return stored;
    },
  };
}

/**
 * Returns the value that stands for an asset in the form's lists. This is the asset's id, except for a built-in
 * stablecoin that the diary doesn't have yet.
 */
function findListedAsset(id: string | undefined): string | undefined {
  return listMissingStablecoinOptions().find((value) => getBuiltinStablecoinTicker(value) === id) ?? id;
}

export function openOperationForm(typed: TypedFields & Pick<OperationDraft, 'type' | 'd'>): OperationForm {
  const { type: does, d, time = engine.hhmm(Date.now()), asset, toAsset, fund, ...others } = typed;
  const chosen = { asset: findListedAsset(asset), toAsset: findListedAsset(toAsset), fund: findListedAsset(fund) };
  return createForm(new OperationEditor(createFormElement(), { type: does, d, time, ...chosen }), others);
}

/**
 * Returns two unit prices that are stored in an operation: that of its asset (`price`), and that of the asset that paid
 * for a purchase or was received for a sale (`fundPrice`).
 */
export function getOperationPrices(id: string): Pick<Operation, 'price' | 'fundPrice'> {
  const { price, fundPrice } = engine.get()?.ops.find((one) => one.id === id) ?? {};
  return { price, fundPrice };
}

/**
 * Edits a stored operation. `typed` has only the changed fields. Returns the changed operation, or the reason why it
 * wasn't saved.
 */
export function editOperation(id: string, typed: TypedFields): string | Operation {
  const op = engine.get()?.ops.find((one) => one.id === id);
  return op
    ? createForm(new OperationEditor(createFormElement(), createDraftFromOperation(op), op, true), typed).save()
    : 'gone';
}

/**
 * Opens the form "Новый актив", chooses "Валюта" and fills in the `typed` fields. Saving the form adds holdings of a
 * national currency.
 */
export function openCurrencyForm(code: string, typed: TypedFields): OperationForm {
  const asset = { kind: 'market', source: 'aggregate', cat: typed.cat, color: engine.freeColor() } as const;
  const editor = new AssetEditor(createFormElement(), asset, true, true, { close() {} });
  editor.chooseMarket('money');
  editor.pickInstrument({ kind: 'money', code, name: code });
  fillForm(editor.operationFormValues, typed);
  editor.draw();
  return {
    save() {
      const before = engine.get()?.ops.length;
      editor.save({ close() {} } as Sheet);
      const after = engine.get()?.ops ?? [];
      return after.length === before ? `wants ${editor.fields.invalidField}` : (after.at(-1) as Operation);
    },
  };
}
