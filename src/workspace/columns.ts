/**
 * The module `QZ.columns`: list columns that the user can resize, hide and show. The implementation is in `columns/`.
 */
import { QZ } from '../foundation/qz';
import { clearColumnSettingsCache } from './columns/column-settings';
import { ListColumns } from './columns/list-columns';

/** Creates the columns of a list. Their widths and visibility are stored on this device under the list's name. */
function create(...definition: ConstructorParameters<typeof ListColumns>): ListColumns {
  return new ListColumns(...definition);
}

export const columnsModule = { create, reset: clearColumnSettingsCache };
QZ.columns = columnsModule;
