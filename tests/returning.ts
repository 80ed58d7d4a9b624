import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Runs in the page before the app: the set-up doesn't open by itself, and the device's storage stays as it was given. */
export function skipSetup(): void {
  addEventListener('DOMContentLoaded', () => {
    if (typeof QZ !== 'undefined' && QZ.setup) QZ.setup.needed = () => false;
  });
}
