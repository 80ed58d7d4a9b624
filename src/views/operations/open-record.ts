import { forms } from '../../forms/forms';
import { QZ } from '../../foundation/qz';

/** A press on a row of the journal: an operation opens for an edit, what staking wrote opens its stake. */
export function openRecord(pressed: Element): void {
  const { stakeend, op } = pressed.closest<HTMLElement>('[data-stakeend], [data-op]')?.dataset ?? {};
  if (stakeend !== undefined) QZ.staking?.detail(stakeend);
  else if (op !== undefined) forms.opForm(null, op);
}
