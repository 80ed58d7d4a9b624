import { domainToASCII } from 'node:url';

const PART = String.raw`[^\s\p{C}@<>()[\]\\,;:"]+`;
/** One mailbox and nothing else: a mail program would read a comma or a bracket as a second one. */
const ADDRESS = new RegExp(`^${PART}@${PART}\\.${PART}$`, 'u');
const LONGEST = 254;

/** As addresses are kept and compared. */
export function normalizeEmailAddress(typed: string): string {
  return typed.trim().toLowerCase();
}

export function isEmailAddress(text: string): boolean {
  return text.length <= LONGEST && ADDRESS.test(text);
}

/** As a letter's envelope names it: wide letters, signs that nobody sees and a dot at the end make no other domain. */
function domainOf(typed: string): string {
  const domain = typed.replace(/\.$/, '');
  // Made for web addresses, it would drop these signs and all that follows. No mail server takes such a domain.
  return (!/[/?#%]/.test(domain) && domainToASCII(domain)) || domain;
}

/** Under a "+" or another spelling of its domain a mailbox is the same. To be counted by: a letter goes to the whole address. */
export function canonicalMailboxOf(address: string): string {
  return address.replace(/(?<=.)\+[^@]*(?=@)/u, '').replace(/[^@]+$/u, domainOf);
}

/** Enough for its owner to recognise it. */
export function maskEmailAddress(address: string): string {
  return address.replace(/^(.).*@/u, '$1•••@');
}
