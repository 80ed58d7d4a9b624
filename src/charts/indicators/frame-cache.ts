/** A frame asks for the same parameters and colours many times: they are read once, until the running script ends. */

let frame: Map<string, unknown> | null = null;

export function frameStart(): void {
  if (frame) return;
  frame = new Map();
  queueMicrotask(() => (frame = null));
}

/** Outside a frame nothing is remembered. */
export function cachePerFrame<Value>(name: string, read: () => Value): Value {
  if (!frame) return read();
  if (!frame.has(name)) frame.set(name, read());
  return frame.get(name) as Value;
}

/** After a change of the settings, which the same run of script may go on to paint. */
export function clearFrameCache(): void {
  frame?.clear();
}
