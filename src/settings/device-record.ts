/** Stores small records on the device, for example which release notes the user has seen. */
import { on } from '../foundation/bus';
import { store } from '../foundation/store';
import { recordOrEmpty } from '../foundation/type-guards';

export interface DeviceRecord<Value> {
  get(): Value;
  /** Stores the changed fields immediately. */
  change(changed: Partial<Value>): void;
}

/**
 * Creates a small record that belongs to this device. It is read from storage at its first use, completed by `parse`
 * and then cached in memory.
 */
export function createDeviceRecord<Value>(
  recordName: string,
  parse: (stored: Record<string, unknown>) => Value,
): DeviceRecord<Value> {
  let value: Value | null = null;
  // Another browser tab has changed the record, so it has to be read again.
  on('aux:changed', (changed) => {
    if (changed === recordName) value = null;
  });
  const get = (): Value => {
    if (value !== null) return value;
    const stored = store.loadAux(recordName);
    return (value = parse(recordOrEmpty(stored)));
  };
  return {
    get,
    change(changed) {
      value = { ...get(), ...changed };
      store.saveAux(recordName, value);
    },
  };
}

/**
 * Adds an id to the end of the list if it isn't in the list yet. The oldest ids are removed if the list gets longer
 * than its maximum.
 */
export function appendIdIfMissing(ids: readonly string[], id: string, maxLength: number): string[] {
  return (ids.includes(id) ? ids : [...ids, id]).slice(-maxLength);
}
