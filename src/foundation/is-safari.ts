/** Whether the browser uses Safari's engine, as every browser on an iPhone does. */
export function isSafari(): boolean {
  return Boolean(globalThis.navigator?.vendor?.startsWith('Apple'));
}
