/**
 * The app's event bus: registers handlers for events, and calls them when an event is emitted. All events are listed in
 * `events.ts`.
 */

/** The events with the values that their handlers receive. `events.ts` adds them to this type. */
export interface Events {}

export type EventName = keyof Events;
export type EventHandler<Name extends EventName = EventName> = (value: Events[Name]) => void;
/**
 * The arguments that `emit` takes after the event's name: the event's value, which is optional if its type allows
 * `undefined`.
 */
type EventArguments<Value> = undefined extends Value ? [value?: Value] : [value: Value];

const handlers = new Map<string, ((value: never) => void)[]>();

export function off<Name extends EventName>(event: Name, handler: EventHandler<Name>): void {
  const list = handlers.get(event);
  const at = list?.indexOf(handler) ?? -1;
  if (at >= 0) list?.splice(at, 1);
}

/** Calls `handler` whenever the event is emitted. Returns a function that removes the handler. */
export function on<Name extends EventName>(event: Name, handler: EventHandler<Name>): () => void {
  const list = handlers.get(event) ?? [];
  list.push(handler);
  handlers.set(event, list);
  return () => off(event, handler);
}

/** Calls the handlers that are registered at this moment. A handler that throws doesn't stop the others. */
export function emit<Name extends EventName>(event: Name, ...[value]: EventArguments<Events[Name]>): void {
  for (const handler of handlers.get(event)?.slice() ?? []) {
    try {
      handler(value as never);
    } catch (error) {
      console.error(`handler ${event}`, error);
    }
  }
}
