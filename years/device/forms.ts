/** The sheets in which something is written: while they are open, they find by themselves what the person leaves out. */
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
  /** The press that ends it: answers what was stored, or why the form refuses it. */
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

/** A stablecoin stands in the form's lists before anybody has it. */
function listed(id: string | undefined): string | undefined {
  return missingBuiltins().find((value) => getBuiltinTicker(value) === id) ?? id;
}

export function openForm(typed: Typed & Pick<OperationDraft, 'type' | 'd'>): Form {
  const { type: does, d, time = engine.hhmm(Date.now()), asset, toAsset, fund, ...others } = typed;
  const chosen = { asset: listed(asset), toAsset: listed(toAsset), fund: listed(fund) };
  return formOf(new OperationEditor(page(), { type: does, d, time, ...chosen }), others);
}

/** What a unit cost, as an entry says, and a unit of the coin that paid. */
export function pricesOf(id: string): Pick<Operation, 'price' | 'fundPrice'> {
  const { price, fundPrice } = engine.get()?.ops.find((one) => one.id === id) ?? {};
  return { price, fundPrice };
}

/** An entry that is there already is corrected: `typed` is what is changed of it. */
export function change(id: string, typed: Typed): string | Operation {
  const op = engine.get()?.ops.find((one) => one.id === id);
  return op ? formOf(new OperationEditor(page(), createDraftFromOperation(op), op, true), typed).save() : 'gone';
}

/** "Новый актив", "Валюта": what is held of a country's money. */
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
