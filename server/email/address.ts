/** Validates, normalises and masks e-mail addresses. */
import { domainToASCII } from 'node:url';

const PART = String.raw`[^\s\p{C}@<>()[\]\\,;:"]+`;
/** Matches exactly one address. Mail programs would treat a comma or a bracket as the beginning of another one. */
const ADDRESS = new RegExp(`^${PART}@${PART}\\.${PART}$`, 'u');
const MAX_LENGTH = 254;

/**
 * Returns an address in the form in which addresses are stored and compared: in lower case and without spaces around
 * it.
 */
export function normalizeEmailAddress(typed: string): string {
  return typed.trim().toLowerCase();
}

export function isEmailAddress(text: string): boolean {
  return text.length <= MAX_LENGTH && ADDRESS.test(text);
}

/**
 * Returns the domain as a mail server sees it. Full-width letters, invisible characters and a final dot make no
 * difference.
 */
function normalizeDomain(typed: string): string {
  const domain = typed.replace(/\.$/, '');
  // `domainToASCII` is made for web addresses. It would cut the domain off at "/", "?" or "#", and decode "%2e" to a
  // dot. A domain with such a character stays unchanged, because no mail server accepts it anyway.
  return (!/[/?#%]/.test(domain) && domainToASCII(domain)) || domain;
}

/**
 * Returns the address without a tag such as "+news" and with a normalised domain, so that different spellings of a
 * mailbox share one rate limit. E-mails are still sent to the complete address.
 */
export function getMailboxRateLimitKey(address: string): string {
  return address.replace(/(?<=.)\+[^@]*(?=@)/u, '').replace(/[^@]+$/u, normalizeDomain);
}

/** Hides most of an address, but leaves enough for its owner to recognise it. */
export function maskEmailAddress(address: string): string {
  return address.replace(/^(.).*@/u, '$1•••@');
}
