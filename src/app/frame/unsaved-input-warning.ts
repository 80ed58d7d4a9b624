/** In a browser, asks for confirmation before a reload or a closed tab loses typed text. */
import { confirmBeforeUnload } from '../../foundation/reload';

/** Selects open forms, also those that the lock screen covers. A form that is just closing isn't selected. */
const FORMS = '.sheet:is(.show, :not([inert])), .setup';
const TEXT_FIELDS = 'textarea, input:is([type=text], [type=number], [type=password], [type=email], :not([type]))';

/**
 * The forms in which the user has typed. The fields themselves aren't stored, because a form that is drawn again may
 * have new ones.
 */
const typedIn = new WeakSet<Element>();

function hasTypedText(): boolean {
  return [...document.querySelectorAll(FORMS)].some(
    (form) =>
      typedIn.has(form) &&
      [...form.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)].some((field) => field.value !== ''),
  );
}

function rememberTypedForm({ target }: Event): void {
  const field = target instanceof Element ? target.closest(TEXT_FIELDS) : null;
  const form = field?.closest(FORMS);
  if (form) typedIn.add(form);
}

export function enableUnsavedInputWarning(): void {
  document.addEventListener('input', rememberTypedForm, { capture: true });
  confirmBeforeUnload(hasTypedText);
}
