/**
 * Ids of drafts, which prevent a text from being published twice. An id consists of the id of the input field, a dot,
 * and an id of the text. The server accepts only the first text of each field. Older versions of the app send the id of
 * the field alone; such a draft isn't compared with other texts of the field.
 */
import { uid } from '../../foundation/helpers';

export function createDraftId(field: string): string {
  return `${field}.${uid()}`;
}

export function hasFieldId(draft: string | null | undefined): boolean {
  return draft?.includes('.') ?? false;
}

/** The smallest and the largest id that a draft of the same field can have, for a database query. */
export function getFieldDraftRange(draft: string): [first: string, last: string] {
  const [field = ''] = draft.split('.', 1);
  return [field, `${field}.~`];
}
