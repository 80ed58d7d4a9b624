const BASE58 = '[1-9A-HJ-NP-Za-km-z]';

const SECRET_FORMATS = [
  /^(?:0x)?[0-9a-fA-F]{64}$/,
  new RegExp(`^[5KL]${BASE58}{50,51}$`),
  new RegExp(`^[xyzt]prv${BASE58}{100,}$`),
  /^[a-z]{3,8}(?:\s+[a-z]{3,8}){11,}$/,
];

/**
 * Whether the text looks like a private key or a seed phrase. Such a text must never be sent to a blockchain node as if
 * it were an address.
 */
export function isLikelySecret(text: string): boolean {
  return SECRET_FORMATS.some((form) => form.test(text.trim()));
}
