import { native } from '../native';
import { toast } from './toasts';

/** For a page that isn't served securely: it has no clipboard of its own. */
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

/** Answers whether the text reached the clipboard. */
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

/** Says `done` when it is copied; else the text itself is shown, to be taken by hand. Not for a secret. */
export async function copyTextOrShow(text: string, done: string): Promise<void> {
  if (await copyText(text)) toast(done, 'ok');
  else toast(text);
}
