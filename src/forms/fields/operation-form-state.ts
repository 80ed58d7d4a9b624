import type { OperationDraft, OperationContext } from '../draft/draft';
import type { FormFields } from './fields';
import type { LastTypedFields } from '../draft/linked-sum';
import type { PaymentSource } from '../draft/payment';

/** The data from which an operation's fields are rendered. */
export interface OperationFormState {
  ground: OperationContext;
  /** The operation with its default choices and calculated amounts filled in. */
  draft: OperationDraft;
  order: LastTypedFields;
  pays: readonly PaymentSource[];
  fields: FormFields;
}
