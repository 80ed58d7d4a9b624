export type Handler = (value?: unknown) => void;

const handlers = new Map<string, Handler[]>();

export function off(event: string, handler: Handler): void {
  const list = handlers.get(event);
  const at = list?.indexOf(handler) ?? -1;
  if (at >= 0) list?.splice(at, 1);
}

/** Returns the remover that its owner calls when it is destroyed. */
export function on(event: string, handler: Handler): () => void {
  const list = handlers.get(event) ?? [];
  list.push(handler);
  handlers.set(event, list);
  return () => off(event, handler);
}

/** Calls every handler that stood in the list when the event came; a throwing one doesn't stop the others. */
export function emit(event: string, value?: unknown): void {
  for (const handler of handlers.get(event)?.slice() ?? []) {
    try {
      handler(value);
    } catch (error) {
      console.error(`handler ${event}`, error);
    }
  }
}
