/** What the operation form and the asset form have in common. */
import { T } from '../../foundation/i18n';
import { curSym } from '../../foundation/text/money';
import { doubtBeside, namesMoney, numberBeside } from '../../foundation/text/typed-numbers';
import type { Problem } from '../draft/check';
import type { Fields } from './fields';
import { toast } from '../../foundation/ui/toasts';
import { haptic } from '../../foundation/ui/elements';

export interface Editor {
  readonly element: HTMLElement;
  readonly fields: Fields;
  draw(): void;
}

interface Answers {
  write(field: HTMLInputElement): void;
  choose(key: string, value: string): void;
  press(button: HTMLElement): void;
}

/** An amount that was written with other money than its field counts in. */
const isForeign = (typed: string, money?: string): boolean =>
  namesMoney(typed) && numberBeside(typed, money) === undefined;

/** Whatever is typed, chosen or pressed is taken, then the form is drawn anew. */
export function listen(editor: Editor, { write, choose, press }: Answers): void {
  const { element, fields } = editor;
  const redraw = (): void => {
    fields.bad = undefined;
    const foreign = [...element.querySelectorAll('input')].filter(({ value, dataset }) =>
      isForeign(value, dataset['money']),
    );
    editor.draw();
    // The asset that is chosen now may be the money that an amount was pasted with.
    const understood = foreign.filter(({ value, dataset }) => namesMoney(value) && !isForeign(value, dataset['money']));
    understood.forEach(write);
    if (understood.length > 0) editor.draw();
  };
  element.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLSelectElement) return;
    write(target as HTMLInputElement);
    redraw();
    // The total may have appeared over it.
    if (target === document.activeElement) (target as Element).scrollIntoView({ block: 'nearest' });
  });
  element.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLSelectElement)) return;
    choose(target.dataset['f'] ?? '', target.value);
    redraw();
  });
  element.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button');
    if (!button) return;
    haptic();
    press(button);
    redraw();
  });
}

/** What to say of other money than the field counts in, and of an amount in its own that can be read in two ways. */
export function moneyProblem(typed: string, money = ''): string | null {
  const [a, b] = doubtBeside(typed, money) ?? [];
  if (a && b) return T('Какое это число: {a} или {b}?', { a, b });
  return money && isForeign(typed, money) ? T('Укажите сумму в {c}', { c: curSym(money) }) : null;
}

/** Says what keeps the form from being saved, and leads to the field. */
export function refuse(editor: Editor, { text, field }: Problem): void {
  const input = editor.element.querySelector<HTMLInputElement>(`[data-f="${field}"]`);
  toast((input && moneyProblem(input.value, input.dataset['money'])) ?? T(text ?? ''), 'err');
  editor.fields.bad = field;
  editor.draw();
  editor.fields.showBad(editor.element);
}
