/** Creates links to BestChange, a site that compares the rates of exchangers. */
import type { BankRate } from '../../diary/types';

const SITE = 'https://www.bestchange.com/';
const OWN_HOST = /(?:^|\.)bestchange\.(?:com|ru)$/;

/** The app's partner id at BestChange. A build without one adds nothing to the addresses. */
export const BESTCHANGE_PARTNER_ID = String((globalThis as { QZ_BC_REF?: string | number }).QZ_BC_REF ?? '');

/**
 * Adds the partner id to an address of BestChange, unless it has one already. If no address is given, the site's main
 * page is used.
 */
export function addPartnerId(address?: string, partner = BESTCHANGE_PARTNER_ID): string {
  const [page = '', ...rest] = (address || SITE).split(/(?=#)/);
  if (!partner || /[?&]p=/.test(page)) return address || SITE;
  return `${page}${page.includes('?') ? '&' : '?'}p=${encodeURIComponent(partner)}${rest.join('')}`;
}

function isBestChangeUrl(address: string): boolean {
  const url = URL.canParse(address) ? new URL(address) : null;
  return url?.protocol === 'https:' && OWN_HOST.test(url.hostname);
}

/**
 * Returns the address of the page with exchangers' offers for buying or selling USDT through a bank, with the partner
 * id. If the server has sent no address, or one of another site, returns BestChange's main page instead.
 */
export function getExchangerOffersUrl(
  best: BankRate | null | undefined,
  side: 'buy' | 'sell',
  partner = BESTCHANGE_PARTNER_ID,
): string {
  const address = best?.links?.[side] ?? '';
  return addPartnerId(isBestChangeUrl(address) ? address : SITE, partner);
}
