/**
 * Ids of drafts, which prevent a text from being published twice. An id consists of the id of the input field, a dot,
 * and an id of the text. The server publishes only one text with the same field id, so a field gets a new id after each
 * published text. Older versions of the app send only the field's id, and the server may publish several texts with it.
 */
import { createUniqueId } from '../../foundation/helpers';

export function createDraftId(fieldId: string): string {
  return `${fieldId}.${createUniqueId()}`;
}

export function hasInputFieldId(draftId: string | null | undefined): boolean {
  return draftId?.includes('.') ?? false;
}

/**
 * Returns the smallest and the largest draft id that texts from the same input field can have. A published text keeps
 * its draft's id, so a database query finds the field's texts by this range.
 */
export function getDraftIdRangeOfInputField(draftId: string): [first: string, last: string] {
  const [fieldId = ''] = draftId.split('.', 1);
  return [fieldId, `${fieldId}.~`];
}
