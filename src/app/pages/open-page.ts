import { QZ } from '../../foundation/qz';
import { FEATURES, featureOk, sayClosed } from './gates';
import { go, type GoOptions } from './go';

/** Opens a page that the owner may have closed; then it says so and the page on screen stays. */
export function openFeature(id: string, options?: GoOptions): boolean {
  if (!featureOk(id)) {
    sayClosed(FEATURES[id] ?? id);
    return false;
  }
  go(id, options);
  return true;
}

/** A page that the person asks for comes to the front: a tab of charts would go on covering it. */
export function openPage(id: string, options?: GoOptions): void {
  QZ.term?.home();
  if (id in FEATURES) openFeature(id, options);
  else go(id, options);
}
