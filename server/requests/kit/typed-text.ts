/** Texts that people typed. */
import { HttpError } from './http-error';

/** Such as a space of no width: a text of nothing else would be published as a blank. */
const UNSEEN = /[\s\p{Cc}\p{Cf}]/gu;

/** Trimmed, and refused when it is too short or too long. */
export function validateTextLength(
  typed: string | null | undefined,
  shortest: number,
  longest: number,
  of: 'text' | 'title' = 'text',
): string {
  const text = (typed ?? '').trim();
  if (text.length > longest) throw new HttpError(400, `${of}_too_long`, `The ${of} is too long`);
  if (text.length < shortest || (shortest > 0 && !text.replace(UNSEEN, '')))
    throw new HttpError(400, 'text_required', `The ${of} is too short`);
  return text;
}

/** For a letter or a console, where a stranger's text must neither pass for our own lines nor steer the terminal. */
export function toSingleLine(text: string): string {
  return text.replace(/[\s\p{Cc}\p{Bidi_Control}]+/gu, ' ').trim();
}
