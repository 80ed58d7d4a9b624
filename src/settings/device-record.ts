import { QZ } from '../foundation/qz';
import { store } from '../foundation/store';
import { recordOrEmpty } from '../foundation/type-guards';

export interface DeviceRecord<Value> {
  get(): Value;
  /** Written at once. */
  change(changed: Partial<Value>): void;
}

/** A small record of this device: read at its first use through `read`, which makes it whole, and then held in memory. */
export function createDeviceRecord<Value>(
  name: string,
  read: (stored: Record<string, unknown>) => Value,
): DeviceRecord<Value> {
  let held: Value | null = null;
  // What was closed or told in another tab of the browser is so here too.
  QZ.on('aux:changed', (changed) => {
    if (changed === name) held = null;
  });
  const get = (): Value => {
    if (held !== null) return held;
    const stored = store.loadAux(name);
    return (held = read(recordOrEmpty(stored)));
  };
  return {
    get,
    change(changed) {
      held = { ...get(), ...changed };
      store.saveAux(name, held);
    },
  };
}

/** The list with the id at its end; the oldest go beyond the limit. */
export function appendRecentId(ids: readonly string[], id: string, most: number): string[] {
  return (ids.includes(id) ? ids : [...ids, id]).slice(-most);
}
