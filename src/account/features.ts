/** What the app's server says that it can do. */
import { longAgo } from '../foundation/time/age';
import { recall, remember } from '../foundation/storage/local';
import { request } from './requests';
import type { ServerFeatures } from './types';

const KEEP_MS = 10 * 60_000;
/** Tells before the first answer of a start whether the server averaged the exchanges last time. */
const AVERAGES = 'qz-avg';

let known: ServerFeatures | null = null;
let knownAt = -Infinity;
let askedAt = -Infinity;
/**
 * The request under way. Callers that come meanwhile share its promise, so they start no second
 * one.
 */
let asking: Promise<ServerFeatures> | null = null;

async function ask(): Promise<ServerFeatures> {
  // Set before the request, so a failed one counts too and `hasAvg` doesn't repeat it at every
  // call.
  askedAt = Date.now();
  try {
    const answer = (await request('GET', '/health', null, { timeout: 10_000 })) as { features?: ServerFeatures };
    known = answer.features ?? {};
    knownAt = Date.now();
    remember(AVERAGES, known.avg ? '1' : '0');
    return known;
  } catch {
    // Not stored in `known`, so an older answer stays there and the next call of `features` asks
    // again.
    return { mail: true, unknown: true };
  } finally {
    asking = null;
  }
}

function fresh(at: number): boolean {
  return !longAgo(at, KEEP_MS);
}

export function features(): Promise<ServerFeatures> {
  if (asking) return asking;
  if (known && fresh(knownAt)) return Promise.resolve(known);
  return (asking = ask());
}

export function featuresNow(): ServerFeatures | null {
  return known;
}

/**
 * Doesn't wait for the request that it may start: its answer only serves later calls.
 */
export function hasAvg(): boolean {
  if (!fresh(askedAt)) void features();
  return known ? Boolean(known.avg) : recall(AVERAGES) === '1';
}
