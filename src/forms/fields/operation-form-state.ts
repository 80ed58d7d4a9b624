import type { OperationDraft, OperationContext } from '../draft/operation-draft';
import type { FormFields } from './form-fields';
import type { LastTypedFields } from '../draft/trade-amounts';
import type { PaymentSource } from '../draft/payment';

/** The data from which an operation's fields are rendered. */
export interface OperationFormState {
  context: OperationContext;
  /** The operation with its default choices and calculated amounts filled in. */
  draft: OperationDraft;
  typedFields: LastTypedFields;
  paymentSources: readonly PaymentSource[];
  fields: FormFields;
}
