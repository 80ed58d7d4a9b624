import { QZ } from '../../foundation/qz';
import { FEATURES, featureOk, showFeatureUnavailableToast } from './feature-access';
import { go, type NavigationOptions } from './navigation';

/**
 * Opens a page and returns true. If the server's owner has made the page unavailable, shows a message, stays on the
 * current page and returns false.
 */
export function openFeature(id: string, options?: NavigationOptions): boolean {
  if (!featureOk(id)) {
    showFeatureUnavailableToast(FEATURES[id] ?? id);
    return false;
  }
  go(id, options);
  return true;
}

/** Opens a page that the user has chosen, and leaves a chart tab that would cover it. */
export function openPage(pageId: string, options?: NavigationOptions): void {
  QZ.term?.home();
  if (pageId in FEATURES) openFeature(pageId, options);
  else go(pageId, options);
}
