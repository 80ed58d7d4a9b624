import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Runs in the page before the app: keeps the set-up closed without changing the device's storage. */
export function skipSetup(): void {
  addEventListener('DOMContentLoaded', () => {
    if (typeof QZ !== 'undefined' && QZ.setup) QZ.setup.needed = () => false;
  });
}
