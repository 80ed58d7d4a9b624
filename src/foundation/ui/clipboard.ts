import { native } from '../native';
import { toast } from './toasts';

/** Copies through a temporary text field, for a page without HTTPS, where the clipboard API is missing. */
function copyFromField(text: string): boolean {
  const field = document.createElement('textarea');
  const before = document.activeElement;
  field.value = text;
  field.style.cssText = 'position:fixed;opacity:0';
  document.body.append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } finally {
    field.remove();
    if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  }
}

/** Copies a text to the clipboard. Returns false instead of throwing an error if that fails. */
export async function copyText(text: string): Promise<boolean> {
  try {
    if (native.has('copyText')) native.sync('copyText', text);
    else if (navigator.clipboard) await navigator.clipboard.writeText(text);
    else return copyFromField(text);
    return true;
  } catch {
    return false;
  }
}

/**
 * Shows `successMessage` when the text was copied. Otherwise shows the text itself, so that the user can copy it. Don't
 * use it for secrets.
 */
export async function copyTextOrShow(text: string, successMessage: string): Promise<void> {
  if (await copyText(text)) toast(successMessage, 'ok');
  else toast(text);
}
