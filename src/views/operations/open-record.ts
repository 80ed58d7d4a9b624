import { forms } from '../../forms/forms';
import { QZ } from '../../foundation/qz';

/** Opens the clicked row of the journal: an operation in its form, a staking record in the details of its stake. */
export function openClickedJournalRecord(element: Element): void {
  const { stakeend: stakeId, op: operationId } =
    element.closest<HTMLElement>('[data-stakeend], [data-op]')?.dataset ?? {};
  if (stakeId !== undefined) QZ.staking?.detail(stakeId);
  else if (operationId !== undefined) forms.opForm(null, operationId);
}
