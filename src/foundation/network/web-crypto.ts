/** Over plain http a browser has cryptography on the machine itself only, and an account needs it. */
export function hasWebCrypto(): boolean {
  return Boolean(globalThis.crypto?.subtle);
}
