/** In a browser: a form with typed text asks before a reload or a closed tab loses it. */
import { confirmBeforeUnload } from '../../foundation/reload';

/** Also those that lie under the lock. One that closes is neither shown nor in reach any more. */
const FORMS = '.sheet:is(.show, :not([inert])), .setup';
const TEXTS = 'textarea, input:is([type=text], [type=number], [type=password], [type=email], :not([type]))';

/** The forms, not their fields: a form that is drawn anew may have others. */
const typedIn = new WeakSet<Element>();

function hasTypedText(): boolean {
  return [...document.querySelectorAll(FORMS)].some(
    (form) =>
      typedIn.has(form) && [...form.querySelectorAll<HTMLInputElement>(TEXTS)].some((field) => field.value !== ''),
  );
}

function noteTyped({ target }: Event): void {
  const field = target instanceof Element ? target.closest(TEXTS) : null;
  const form = field?.closest(FORMS);
  if (form) typedIn.add(form);
}

export function warnBeforeLosingInput(): void {
  document.addEventListener('input', noteTyped, { capture: true });
  confirmBeforeUnload(hasTypedText);
}
