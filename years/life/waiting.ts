/**
 * Faults that are known and have an issue of their own: a life doesn't end at them until that issue is done.
 * `npm run years -- --with=57` holds the app to them, too.
 */
const WAITING: ReadonlySet<number> = new Set([57]);

export type Held = (issue: number) => boolean;

export function heldTo(asked: readonly number[]): Held {
  return (issue) => asked.includes(issue) || !WAITING.has(issue);
}
