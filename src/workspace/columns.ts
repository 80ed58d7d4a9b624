/**
 * The module `QZ.columns`: list columns that the user can resize, hide and show. The implementation is in `columns/`.
 */
import { QZ } from '../foundation/qz';
import { clearColumnSettingsCache } from './columns/column-settings';
import { ListColumns } from './columns/list-columns';

function create(...definition: ConstructorParameters<typeof ListColumns>): ListColumns {
  return new ListColumns(...definition);
}

export const columnsModule = { create, reset: clearColumnSettingsCache };
QZ.columns = columnsModule;
