import type { OperationDraft, OperationContext } from '../draft/draft';
import type { FormFields } from './fields';
import type { LastTypedFields } from '../draft/linked-sum';
import type { PaymentSource } from '../draft/payment';

/** What the fields of an operation are drawn from. */
export interface OperationFormState {
  ground: OperationContext;
  /** Its choices are filled in, and what one amount makes of the others. */
  draft: OperationDraft;
  order: LastTypedFields;
  pays: readonly PaymentSource[];
  fields: FormFields;
}
