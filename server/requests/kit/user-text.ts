/** Checks the length of texts that users have typed, and removes line breaks from them for e-mails and the console. */
import { HttpError } from './http-error';

/** Spaces and invisible characters. A text of only these characters would look empty. */
const INVISIBLE_CHARACTERS = /[\s\p{Cc}\p{Cf}]/gu;

/**
 * Returns the trimmed text. Throws when it is too long or too short; a text of only invisible characters counts as
 * empty.
 */
export function parseUserText(
  typedText: string | null | undefined,
  minLength: number,
  maxLength: number,
  field: 'text' | 'title' = 'text',
): string {
  const text = (typedText ?? '').trim();
  if (text.length > maxLength) throw new HttpError(400, `${field}_too_long`, `The ${field} is too long`);
  if (text.length < minLength || (minLength > 0 && !text.replace(INVISIBLE_CHARACTERS, '')))
    throw new HttpError(400, 'text_required', `The ${field} is too short`);
  return text;
}

/**
 * Replaces line breaks and control characters by spaces, for e-mails and the console. Otherwise a user's text could
 * look like one of the server's own lines, or control the terminal.
 */
export function toSingleLine(text: string): string {
  return text.replace(/[\s\p{Cc}\p{Bidi_Control}]+/gu, ' ').trim();
}
