/** What a portfolio earned from one close to another: money that came or went meanwhile is no change of its value. */
export function earned(before: number, flow: number, now: number): { change: number; atWork: number } {
  // Money taken out was at work until then.
  return { change: now - (before + flow), atWork: before + Math.max(0, flow) };
}
