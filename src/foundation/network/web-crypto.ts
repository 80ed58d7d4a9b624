/**
 * Whether the browser offers cryptographic functions, which accounts need. Over plain HTTP it offers them for localhost
 * only.
 */
export function hasWebCrypto(): boolean {
  return Boolean(globalThis.crypto?.subtle);
}
