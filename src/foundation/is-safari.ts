/** Whether the browser uses Safari's engine, as every browser on an iPhone does. */
export function hasSafariEngine(): boolean {
  return Boolean(globalThis.navigator?.vendor?.startsWith('Apple'));
}
