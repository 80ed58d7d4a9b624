/** The addresses of the app's own server, and which of them rest after a failure. */
import { engine } from '../../diary/engine';
import { uid } from '../../foundation/helpers';
import { isCoolingDown } from '../../foundation/time/age';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { isRecord } from '../../foundation/type-guards';

/** This device's own: no backup and no copy carries it. */
export interface ServerSettings {
  /** Asked alone, in the place of the build's addresses. */
  base?: string | null;
  deviceId?: string;
}

interface Health {
  fails: number;
  /** The rest ends then, ms. */
  until: number;
}

const FIRST_REST_MS = 30_000;
const LONGEST_REST_MS = 300_000;
/** A build names its server, and may name a former address of it that is asked when the first doesn't answer. */
const build = globalThis as { QZ_SERVER_BASE?: unknown; QZ_SERVER_OLD_BASE?: unknown };

const health = new Map<string, Health>();
let lastGood: string | null = null;

function trimmed(address: unknown): string | null {
  return (typeof address === 'string' && address.replace(/\/+$/, '')) || null;
}

/** Empty while no diary is open. */
export function config(): ServerSettings {
  const settings = engine.get()?.settings;
  if (!settings) return {};
  if (!isRecord(settings.server)) settings.server = { base: null };
  const own = settings.server as ServerSettings;
  own.deviceId ||= uid();
  if (own.base && trimmed(own.base) === trimmed(build.QZ_SERVER_OLD_BASE)) own.base = null;
  return own;
}

/** Without trailing slashes; null in a build without a server. */
export function base(): string | null {
  return trimmed(config().base) ?? trimmed(build.QZ_SERVER_BASE);
}

export function enabled(): boolean {
  return base() !== null;
}

/** The one that answered last stands first. */
export function bases(): string[] {
  const first = base();
  if (first === null) return [];
  const former = config().base ? null : trimmed(build.QZ_SERVER_OLD_BASE);
  if (former === null || former === first) return [first];
  return former === lastGood ? [former, first] : [first, former];
}

/** 0 for an address that doesn't rest. */
function restEnds(address: string): number {
  const until = health.get(address)?.until ?? 0;
  return isCoolingDown(until, LONGEST_REST_MS) ? until : 0;
}

export function liveBases(): string[] {
  return bases().filter((address) => restEnds(address) === 0);
}

/** For one request: the live addresses, then those that rest, the earliest end first. */
export function tryBases(): string[] {
  return bases().toSorted((a, b) => restEnds(a) - restEnds(b));
}

export function lastBase(): string | null {
  return lastGood;
}

export function endServerCooldown(address: string): void {
  health.delete(address);
}

export function baseOk(address: string): void {
  endServerCooldown(address);
  lastGood = address;
}

export function baseFailed(address: string): void {
  const fails = (health.get(address)?.fails ?? 0) + 1;
  health.set(address, { fails, until: Date.now() + getBackoffDelay(FIRST_REST_MS, fails - 1, LONGEST_REST_MS) });
  if (lastGood === address) lastGood = null;
}

/** Forgets which addresses failed and which answered last. */
export function resetHealth(): void {
  health.clear();
  lastGood = null;
}
