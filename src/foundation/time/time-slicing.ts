/**
 * Runs long calculations either at once or in slices, between which the page can respond. The calculation is a
 * generator that yields wherever it may be interrupted.
 */
import { sleep } from './waiting';

export type SliceableWork<Result> = Generator<void, Result, void>;

const SLICE_MS = 30;

export function runSynchronously<Result>(work: SliceableWork<Result>): Result {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}

export async function runInTimeSlices<Result>(work: SliceableWork<Result>): Promise<Result> {
  let began = performance.now();
  let step = work.next();
  while (!step.done) {
    if (performance.now() - began > SLICE_MS) {
      await sleep();
      began = performance.now();
    }
    step = work.next();
  }
  return step.value;
}
