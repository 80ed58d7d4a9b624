import { QZ } from '../../foundation/qz';
import { HIDEABLE_PAGES, canOpenPage, showFeatureUnavailableToast } from './feature-access';
import { goToPage, type NavigationOptions } from './navigation';

/**
 * Opens a page and returns true. If the server's owner has made the page unavailable, shows a message, stays on the
 * current page and returns false.
 */
export function openPageOrWarn(id: string, options?: NavigationOptions): boolean {
  if (!canOpenPage(id)) {
    showFeatureUnavailableToast(HIDEABLE_PAGES[id] ?? id);
    return false;
  }
  goToPage(id, options);
  return true;
}

/** Opens a page that the user has chosen, and leaves a chart tab that would cover it. */
export function openPage(pageId: string, options?: NavigationOptions): void {
  QZ.term?.home();
  if (pageId in HIDEABLE_PAGES) openPageOrWarn(pageId, options);
  else goToPage(pageId, options);
}
