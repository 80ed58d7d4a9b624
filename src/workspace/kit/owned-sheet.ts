import type { Sheet, SheetOptions } from '../../foundation/ui/sheets/sheets';
import type { DisposableStore } from './disposable-store';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/** A sheet that leaves with its owner. `life` lasts while it is open. */
export function openOwnedSheet(
  owner: DisposableStore,
  options: Omit<SheetOptions, 'onClose'>,
): { sheet: Sheet; life: DisposableStore } {
  const life = owner.child();
  const sheet = openSheet({ ...options, onClose: () => life.end() });
  life.add(() => sheet.close());
  return { sheet, life };
}
