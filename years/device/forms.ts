/** Fills and saves the forms for operations. While a form is open, it looks up prices that the user leaves out. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';
import type { Operation } from '../../src/diary/types';
import { AssetEditor } from '../../src/forms/asset/editor';
import { getBuiltinTicker, missingBuiltins } from '../../src/forms/draft/built-in';
import { type OperationDraft, isAmountKey } from '../../src/forms/draft/draft';
import type { OperationInput } from '../../src/forms/fields/operation-input';
import { OperationEditor } from '../../src/forms/operation/editor';
import { storeOperation } from '../../src/forms/operation/store';
import { createDraftFromOperation } from '../../src/forms/operation/stored-draft';
import type { Sheet } from '../../src/foundation/ui/sheets/sheets';
import { createDomStub } from './dom-stub';

export type Typed = Partial<OperationDraft>;

export interface Form {
  /** Returns the stored operation, or the reason why the form refuses to save it. */
  save(): string | Operation;
}

const page = (): HTMLElement => createDomStub() as HTMLElement;

function fill(entry: OperationInput, typed: Typed): void {
  const { d, ...fields } = typed;
  if (d) entry.chooseDay(d);
  for (const [key, value] of Object.entries(fields)) {
    if (!isAmountKey(key)) Object.assign(entry.typed, { [key]: value });
    else if (value != null) entry.set(key, value as number);
  }
}

function formOf(editor: OperationEditor, typed: Typed): Form {
  fill(editor.entry, typed);
  editor.draw();
  return {
    save() {
      const { op, problem } = editor.buildOperation();
      editor.leave();
      if (!op) return problem.text ?? `short of ${JSON.stringify(problem.short)}`;
      const stored = storeOperation(op, editor.fresh);
      void app.afterDataChange();
      return stored;
    },
  };
}

/** The form lists built-in stablecoins under another name until the diary has them. */
function listed(id: string | undefined): string | undefined {
  return missingBuiltins().find((value) => getBuiltinTicker(value) === id) ?? id;
}

export function openForm(typed: Typed & Pick<OperationDraft, 'type' | 'd'>): Form {
  const { type: does, d, time = engine.hhmm(Date.now()), asset, toAsset, fund, ...others } = typed;
  const chosen = { asset: listed(asset), toAsset: listed(toAsset), fund: listed(fund) };
  return formOf(new OperationEditor(page(), { type: does, d, time, ...chosen }), others);
}

/** The price of a unit in an operation, and the price of the coin that paid for it. */
export function pricesOf(id: string): Pick<Operation, 'price' | 'fundPrice'> {
  const { price, fundPrice } = engine.get()?.ops.find((one) => one.id === id) ?? {};
  return { price, fundPrice };
}

/** Edits a stored operation. `typed` has only the changed fields. */
export function change(id: string, typed: Typed): string | Operation {
  const op = engine.get()?.ops.find((one) => one.id === id);
  return op ? formOf(new OperationEditor(page(), createDraftFromOperation(op), op, true), typed).save() : 'gone';
}

/** The form "Новый актив" with "Валюта" chosen, which adds holdings of a national currency. */
export function openMoneyForm(code: string, typed: Typed): Form {
  const asset = { kind: 'market', source: 'aggregate', cat: typed.cat, color: engine.freeColor() } as const;
  const editor = new AssetEditor(page(), asset, true, true, { close() {} });
  editor.chooseMarket('money');
  editor.pick({ kind: 'money', code, name: code });
  fill(editor.entry, typed);
  editor.draw();
  return {
    save() {
      const before = engine.get()?.ops.length;
      editor.save({ close() {} } as Sheet);
      const after = engine.get()?.ops ?? [];
      return after.length === before ? `wants ${editor.fields.bad}` : (after.at(-1) as Operation);
    },
  };
}
