/** Safari's engine, which is in every browser of an iPhone. */
export function inSafari(): boolean {
  return Boolean(globalThis.navigator?.vendor?.startsWith('Apple'));
}
