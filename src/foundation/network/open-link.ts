import { native } from '../native';

/**
 * Opens a URL in the system's browser, or in a new tab that has no access to this page. The caller has to make sure
 * that the URL is safe.
 */
export function openLink(address: string): void {
  if (native.has('openUrl')) native.sync('openUrl', address);
  else window.open(address, '_blank', 'noopener');
}
