import type { Sheet, SheetOptions } from '../../foundation/ui/sheets/sheets';
import type { DisposableStore } from './disposable-store';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/** Opens a sheet that closes when its owner is removed. The returned store is disposed when the sheet closes. */
export function openSheetOwnedBy(
  ownerDisposables: DisposableStore,
  options: Omit<SheetOptions, 'onClose'>,
): { sheet: Sheet; life: DisposableStore } {
  const disposables = ownerDisposables.createChild();
  const sheet = openSheet({ ...options, onClose: () => disposables.dispose() });
  disposables.add(() => sheet.close());
  return { sheet, life: disposables };
}
