/** Records what the page's main thread does, with the browser's tracing. */
import type { CDPSession } from 'playwright-core';

export interface TraceEvent {
  name: string;
  tid: number;
  /** The start (`ts`), the duration (`dur`) and the processor time (`tdur`) of the event, in microseconds. */
  ts: number;
  dur?: number;
  tdur?: number;
}

export const isWithin = (outer: TraceEvent, { ts }: TraceEvent): boolean =>
  ts >= outer.ts && ts < outer.ts + (outer.dur ?? 0);

/**
 * Records a trace during `work`, in which the page must set the performance mark `mark`. Returns the events of the
 * thread that set the mark, oldest first, and the time of the mark.
 */
export async function recordTrace(
  session: CDPSession,
  mark: string,
  work: () => Promise<unknown>,
): Promise<{ events: TraceEvent[]; marked: number }> {
  const all: TraceEvent[][] = [];
  const collect = ({ value }: { value: unknown[] }): unknown => all.push(value as TraceEvent[]);
  session.on('Tracing.dataCollected', collect);
  await session.send('Tracing.start', {
    categories: 'blink.user_timing,v8.execute,devtools.timeline,disabled-by-default-devtools.timeline',
  });
  await work();
  await Promise.all([
    new Promise((done) => session.once('Tracing.tracingComplete', done)),
    session.send('Tracing.end'),
  ]);
  session.off('Tracing.dataCollected', collect);
  const set = all.flat().find(({ name }) => name === mark);
  if (!set) throw new Error(`The page set no mark "${mark}"`);
  const events = all.flat().filter(({ tid }) => tid === set.tid);
  return { events: events.toSorted((a, b) => a.ts - b.ts), marked: set.ts };
}
