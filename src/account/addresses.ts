/** The addresses of the app's own server, and which of them rest after a failure. */

interface Health {
  fails: number;
  /** The rest ends then, ms. */
  until: number;
}

const health = new Map<string, Health>();
let lastGood: string | null = null;

/** Null in a build without a server. */
export function base(): string | null {
  const address = (globalThis as { QZ_SERVER_BASE?: string }).QZ_SERVER_BASE ?? '';
  return address.replace(/\/+$/, '') || null;
}

function bases(): string[] {
  const first = base();
  return first === null ? [] : [first];
}

/** For one request: the address that answered last, the other ones, then those that rest, the earliest end first. */
export function tryBases(): string[] {
  const now = Date.now();
  const wait = (address: string): number => {
    const until = health.get(address)?.until ?? 0;
    if (until > now) return until;
    return address === lastGood ? -1 : 0;
  };
  return bases().toSorted((a, b) => wait(a) - wait(b));
}

export function baseOk(address: string): void {
  health.delete(address);
  lastGood = address;
}

export function resetHealth(): void {
  health.clear();
  lastGood = null;
}

export function baseFailed(address: string): void {
  const fails = (health.get(address)?.fails ?? 0) + 1;
  health.set(address, { fails, until: Date.now() + Math.min(300_000, 30_000 * 2 ** Math.min(4, fails - 1)) });
  if (lastGood === address) lastGood = null;
}
