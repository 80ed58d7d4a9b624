/**
 * A return as a fraction of what was at work: the value before and the money brought in,
 * which counts from the start of the day; money taken out worked until its end.
 * Nothing at work has no return.
 */
export function dayReturn(income: number, before: number, flow: number): number {
  const capital = before + Math.max(0, flow);
  return capital > 0 ? income / capital : 0;
}
