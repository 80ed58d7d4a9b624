import { forms } from '../../forms/forms';
import { QZ } from '../../foundation/qz';

/** Opens the clicked row of the journal: an operation in its form, a staking record in the details of its stake. */
export function openRecord(pressed: Element): void {
  const { stakeend, op } = pressed.closest<HTMLElement>('[data-stakeend], [data-op]')?.dataset ?? {};
  if (stakeend !== undefined) QZ.staking?.detail(stakeend);
  else if (op !== undefined) forms.opForm(null, op);
}
