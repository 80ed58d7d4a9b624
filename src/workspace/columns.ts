/** Columns of a list that the person makes wider, hides and shows. The work is in `columns/`. */
import { QZ } from '../foundation/qz';
import { clearColumnChoiceCache } from './columns/column-choices';
import { ColumnSet } from './columns/column-set';

function create(...definition: ConstructorParameters<typeof ColumnSet>): ColumnSet {
  return new ColumnSet(...definition);
}

export const columns = { create, reset: clearColumnChoiceCache };
QZ.columns = columns;
