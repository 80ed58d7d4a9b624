/** A cache that lives for one frame, because painting needs the same parameters and colours many times. */

let frameValues: Map<string, unknown> | null = null;

/** Starts the cache for the current frame. The cache is emptied when the running script ends. */
export function startPaintFrameCache(): void {
  if (frameValues) return;
  frameValues = new Map();
  queueMicrotask(() => (frameValues = null));
}

/** Returns the cached value, or reads it. Outside of a frame the value is always read. */
export function cachePerFrame<Value>(cacheKey: string, read: () => Value): Value {
  if (!frameValues) return read();
  if (!frameValues.has(cacheKey)) frameValues.set(cacheKey, read());
  return frameValues.get(cacheKey) as Value;
}

/**
 * Empties the cache after the indicators' settings have changed, so that charts that are painted later in the same
 * frame use the new settings.
 */
export function clearPaintFrameCache(): void {
  frameValues?.clear();
}
