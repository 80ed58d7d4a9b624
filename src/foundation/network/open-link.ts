import { native } from '../native';

/** In the system's browser, or in a new tab that can't reach this page. The caller vouches for the address. */
export function openLink(address: string): void {
  if (native.has('openUrl')) native.sync('openUrl', address);
  else window.open(address, '_blank', 'noopener');
}
