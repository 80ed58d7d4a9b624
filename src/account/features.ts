/** What the app's server says that it can do. */
import { recall, remember } from '../foundation/local';
import { request } from './requests';
import type { ServerFeatures } from './types';

const KEEP_MS = 10 * 60_000;
/** Tells before the first answer of a start whether the server averaged the exchanges last time. */
const AVERAGES = 'qz-avg';

let known: ServerFeatures | null = null;
let askedAt = -Infinity;
let asking: Promise<ServerFeatures> | null = null;

async function ask(): Promise<ServerFeatures> {
  askedAt = Date.now();
  try {
    const answer = await request('GET', '/health', null, { timeout: 10_000 }) as { features?: ServerFeatures };
    known = answer.features ?? {};
    remember(AVERAGES, known.avg ? '1' : '0');
    return known;
  } catch {
    return { mail: true, unknown: true };
  } finally {
    asking = null;
  }
}

function fresh(): boolean {
  return Date.now() - askedAt < KEEP_MS;
}

export function features(): Promise<ServerFeatures> {
  if (known && fresh()) return Promise.resolve(known);
  return (asking ??= ask());
}

export function featuresNow(): ServerFeatures | null {
  return known;
}

export function hasAvg(): boolean {
  if (!fresh()) void features();
  return known ? Boolean(known.avg) : recall(AVERAGES) === '1';
}
