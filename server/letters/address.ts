const PART = String.raw`[^\s\p{C}@<>()[\]\\,;:"]+`;
/** One mailbox and nothing else: a mail program would read a comma or a bracket as a second one. */
const ADDRESS = new RegExp(`^${PART}@${PART}\\.${PART}$`, 'u');
const LONGEST = 254;

/** As addresses are kept and compared. */
export function plainAddress(typed: string): string {
  return typed.trim().toLowerCase();
}

export function isAddress(text: string): boolean {
  return text.length <= LONGEST && ADDRESS.test(text);
}

/** What follows a "+" is the same mailbox, by another name. To be counted by: a letter goes to the whole address. */
export function mailboxOf(address: string): string {
  return address.replace(/(?<=.)\+[^@]*(?=@)/u, '');
}

/** Enough for its owner to recognise it. */
export function masked(address: string): string {
  return address.replace(/^(.).*@/u, '$1•••@');
}
