/** Asks now and then whether the server answers, and at which address. */
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import type { ServerError } from '../server-error';
import { baseFailed, baseOk, bases, enabled, endServerCooldown, resetHealth } from './server-addresses';
import { hasServerAnsweredWithin, connected, setServerConnected } from './server-connection';
import { API, deviceHeaders, request, isServerUnreachable } from './requests';

const PROBE_MS = 7000;
/** Any answer tells as much as a ping for this long. */
const FRESH_MS = 45_000;

let probing: Promise<string | null> | null = null;
let watching = false;

/** Also a refusal is an answer. Fails for an address that is silent. */
async function knock(address: string): Promise<string> {
  try {
    await net.requestJson('GET', `${address}/${API}/health`, deviceHeaders(), '', PROBE_MS);
  } catch (error) {
    if (isServerUnreachable(error as ServerError)) {
      baseFailed(address);
      throw error;
    }
  }
  endServerCooldown(address);
  return address;
}

async function race(): Promise<string | null> {
  const winner = await Promise.any(bases().map(knock)).catch(() => null);
  probing = null;
  if (winner) baseOk(winner);
  setServerConnected(winner !== null);
  return winner;
}

/** Asks every address at once; the first that answers is asked first from now on. */
export function probe(): Promise<string | null> {
  return (probing ??= race());
}

export async function ping(force = false): Promise<boolean> {
  if (!enabled()) setServerConnected(false);
  else if (force || !hasServerAnsweredWithin(FRESH_MS))
    await request('GET', '/health', null, { timeout: 10_000 }).catch(() => null);
  return connected() === true;
}

/** What was learnt on the former network says nothing about this one. */
export function netChanged(): Promise<string | null> {
  resetHealth();
  return probe();
}

export function watch(): void {
  if (watching) return;
  watching = true;
  void probe();
  const turn = (): void => {
    if (!document.hidden) void (connected() === false ? probe() : ping());
  };
  setInterval(turn, (globalThis as { QZ_SRV_PING_MS?: number }).QZ_SRV_PING_MS ?? 20_000);
  QZ.on('net:offline', () => setServerConnected(false));
  for (const event of ['net:online', 'net:changed'] as const) QZ.on(event, () => void netChanged());
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden && !connected()) void probe();
  });
}
