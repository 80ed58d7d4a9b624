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
