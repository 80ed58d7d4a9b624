/** Safari's engine, which is in every browser of an iPhone. */
export function isSafari(): boolean {
  return Boolean(globalThis.navigator?.vendor?.startsWith('Apple'));
}
