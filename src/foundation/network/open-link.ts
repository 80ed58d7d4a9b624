import { native } from '../native';

/**
 * Opens a URL in the system's browser, or in a new tab that has no access to this page. The caller has to make sure
 * that the URL is safe.
 */
export function openLink(url: string): void {
  if (native.has('openUrl')) native.sync('openUrl', url);
  else window.open(url, '_blank', 'noopener');
}
