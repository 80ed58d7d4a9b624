import { QZ } from '../../foundation/qz';
import { FEATURES, featureOk, showFeatureUnavailable } from './feature-access';
import { go, type NavigationOptions } from './navigation';

/** Opens a page that the owner may have closed; then it says so and the page on screen stays. */
export function openFeature(id: string, options?: NavigationOptions): boolean {
  if (!featureOk(id)) {
    showFeatureUnavailable(FEATURES[id] ?? id);
    return false;
  }
  go(id, options);
  return true;
}

/** A page that the person asks for comes to the front: a tab of charts would go on covering it. */
export function openPage(id: string, options?: NavigationOptions): void {
  QZ.term?.home();
  if (id in FEATURES) openFeature(id, options);
  else go(id, options);
}
