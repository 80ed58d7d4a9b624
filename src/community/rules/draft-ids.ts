/**
 * A draft's name is that of the field where it was written and, after a dot, that of the very text: another text of the same field is
 * another draft. The server takes one text of a field, the first that arrives. Older devices name only the field, and would take
 * a refusal for the end of it: what they send stands for itself.
 */
import { uid } from '../../foundation/helpers';

export function createDraftId(field: string): string {
  return `${field}.${uid()}`;
}

export function hasFieldId(draft: string | null | undefined): boolean {
  return draft?.includes('.') ?? false;
}

/** The first and the last name that a draft of the same field may have. */
export function getFieldDraftRange(draft: string): [first: string, last: string] {
  const [field = ''] = draft.split('.', 1);
  return [field, `${field}.~`];
}
