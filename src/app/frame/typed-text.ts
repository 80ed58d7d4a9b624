/** In a browser: a form with typed text asks before a reload or a closed tab loses it. */
import { reload } from '../../foundation/reload';

const FORMS = '.sheet:not([inert]), .setup';
const TEXTS = 'textarea, input:is([type=text], [type=number], [type=password], [type=email], :not([type]))';

const typed = new WeakSet<EventTarget>();

function hasTypedText(): boolean {
  return [...document.querySelectorAll(FORMS)].some((form) =>
    [...form.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(TEXTS)].some(
      (field) => typed.has(field) && field.value !== '',
    ),
  );
}

export function guardTypedText(): void {
  document.addEventListener('input', ({ target }) => target && typed.add(target), { capture: true });
  addEventListener('beforeunload', (event) => {
    if (!reload.wanted && hasTypedText()) event.preventDefault();
  });
}
