/** A cache that lives for one frame, because painting needs the same parameters and colours many times. */

let frame: Map<string, unknown> | null = null;

/** Starts the cache for the current frame. It is emptied when the running script ends. */
export function frameStart(): void {
  if (frame) return;
  frame = new Map();
  queueMicrotask(() => (frame = null));
}

/** Returns the cached value, or reads it. Outside of a frame the value is always read. */
export function cachePerFrame<Value>(name: string, read: () => Value): Value {
  if (!frame) return read();
  if (!frame.has(name)) frame.set(name, read());
  return frame.get(name) as Value;
}

/** Called after the settings have changed, since the same script may still paint. */
export function clearFrameCache(): void {
  frame?.clear();
}
