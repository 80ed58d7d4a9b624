import type { Draft, OperationContext } from '../draft/draft';
import type { Fields } from './fields';
import type { Order } from '../draft/linked-sum';
import type { PayChoice } from '../draft/payment';

/** What the fields of an operation are drawn from. */
export interface FormView {
  ground: OperationContext;
  /** Its choices are filled in, and what one amount makes of the others. */
  draft: Draft;
  order: Order;
  pays: readonly PayChoice[];
  fields: Fields;
}
