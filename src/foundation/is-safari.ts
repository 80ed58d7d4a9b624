/** Whether the browser uses Safari's engine, as browsers on an iPhone do. */
export function hasSafariEngine(): boolean {
  return Boolean(globalThis.navigator?.vendor?.startsWith('Apple'));
}
