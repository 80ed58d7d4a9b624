/**
 * The module `QZ.columns`: list columns that the user can resize, hide and show. The implementation is in `columns/`.
 */
import { QZ } from '../foundation/qz';
import { clearColumnChoiceCache } from './columns/column-choices';
import { ColumnSet } from './columns/column-set';

function create(...definition: ConstructorParameters<typeof ColumnSet>): ColumnSet {
  return new ColumnSet(...definition);
}

export const columnsModule = { create, reset: clearColumnChoiceCache };
QZ.columns = columnsModule;
