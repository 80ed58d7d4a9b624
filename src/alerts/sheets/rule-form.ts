/** The sheet that makes or changes a rule on a price, on the portfolio or on a sharp move. */
import type { JumpTarget, Rule, RuleType } from '../../diary/document/alert-records';
import { Fields } from '../../forms/fields/fields';
import { NumberFields } from '../../forms/fields/number-field';
import { fmtIn } from '../../forms/fields/number-text';
import { WatchedPrices } from '../../forms/operation/watch-prices';
import { smallDec } from '../../foundation/text/numbers';
import { on } from '../../foundation/bus';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { readSamples } from '../check/samples';
import { remove, saveRule } from '../edits/edits';
import { ruleOf } from '../rules/list';
import { draftOf, faultOf, fieldsOf, hasSide, setType } from './rule-draft';
import { ruleFields, sideOf } from './rule-fields';
import './sheets.css';
import { $, el } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';

function decimalsOf({ type }: Rule, value: number): number {
  return type === 'price' ? smallDec(value) : type === 'value' ? 4 : type === 'plan' ? 1 : 2;
}

export function deleteButton(id: string, done?: () => void): SheetButton {
  const onClick = (sheet: Sheet): void => {
    sheet.close();
    remove(id);
    done?.();
  };
  return { text: T('Удалить'), cls: 'danger', icon: 'trash', onClick };
}

/** `done` runs after a save or a deletion. */
export function alertForm(editId?: string | null, done?: () => void): Sheet {
  const stored = ruleOf(editId);
  const own = stored && { ...stored };
  const draft = draftOf(own);
  const opened = own ? { at: Date.now(), fields: fieldsOf(draft) } : undefined;
  const body = el(html`<div class="form"></div>`);
  const fields = new Fields();
  const numbers = new NumberFields(body, draw);
  const value = numbers.add(draft.value ?? null, (number) => fmtIn(number, decimalsOf(draft, number ?? 0)));

  const watched = new WatchedPrices();
  let isSideChosen = own !== null && hasSide(own);

  function draw(): void {
    const form = { draft, own, value, fields };
    watched.show([draft.asset]);
    if (!isSideChosen) draft.cond = sideOf(form);
    numbers.draw(ruleFields(form));
    fields.write(body);
  }

  function save(sheet: Sheet): void {
    draft.value = value.value ?? undefined;
    const fault = faultOf(draft);
    if (fault) {
      toast(fault.text, 'err');
      if (fault.field === 'value') numbers.focus(value);
      return;
    }
    sheet.close();
    saveRule(own?.id, fieldsOf(draft), { opened });
    done?.();
  }

  body.addEventListener('click', (event) => {
    const { type, target, window, repeat } = (event.target as Element).closest('button')?.dataset ?? {};
    if (type && type !== draft.type) {
      setType(draft, type as RuleType);
      value.set(null);
    } else if (target) draft.target = target as JumpTarget;
    else if (window) draft.window = Number(window);
    else if (repeat) draft.repeat = repeat as Rule['repeat'];
    else return;
    draw();
  });
  for (const event of ['input', 'change']) {
    body.addEventListener(event, ({ target }) => {
      const { dataset, value: text } = target as HTMLInputElement;
      if (!dataset['f']) return;
      Object.assign(draft, { [dataset['f']]: text });
      isSideChosen ||= dataset['f'] === 'cond';
      draw();
    });
  }

  draw();
  void readSamples().then(draw);
  const unhear = on('live', draw);
  const sheet = openSheet({
    title: own ? T('Оповещение') : T('Новое оповещение'),
    cls: 'alert-form',
    body,
    buttons: [
      ...(own ? [deleteButton(own.id, done)] : []),
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
    onClose() {
      unhear();
      watched.leave();
    },
  });
  $('.chip.active', body)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  return sheet;
}
