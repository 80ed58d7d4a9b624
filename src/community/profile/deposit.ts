/** Publishes the value of the open portfolio in the user's profile, if the user has allowed it. */
import { server } from '../../account/server';
import { state } from '../../app/state';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ProfileRecord } from '../rules/records';

const FILE = 'qz-deposit';
const FRESH_MS = 30 * 60_000;
const RETRY_MS = 2 * 60_000;
const CLOSE_SHARE = 0.02;

/** What the server has published for the account `uid`, as stored on this device. */
interface Shown {
  uid?: string | undefined;
  show?: boolean;
  usd?: number | null;
  at?: number;
  /** When the last request began that failed or changed nothing, in milliseconds. */
  tried?: number;
}

let sending = false;

function kept(): Shown {
  const stored = store.loadAux(FILE);
  return recordOrEmpty(stored);
}

/** Null if the server doesn't support publishing the value. */
function shownBy(profile: ProfileRecord | null | undefined): Shown | null {
  if (profile?.depositShow === undefined) return null;
  const { depositShow: show, deposit } = profile;
  const at = deposit ? Date.parse(deposit.at) || Date.now() : 0;
  return { uid: server.user()?.id, show, usd: deposit?.usd ?? null, at };
}

function due({ usd, at = 0 }: Shown, value: number): boolean {
  const publishedValue = Number(usd);
  const isClose = Math.abs(value - publishedValue) <= Math.max(1, CLOSE_SHARE * Math.abs(publishedValue));
  return !(isClose && Date.now() - at < FRESH_MS);
}

/** The portfolio's current value in whole dollars, or null while it isn't known. */
export function depositNow(): number | null {
  const usd = state.live?.usd ?? NaN;
  return Number.isFinite(usd) ? Math.max(0, Math.round(usd)) : null;
}

/** Stores what the user's profile says about the published value. */
export function depositSeen(profile: ProfileRecord | null | undefined): void {
  const published = shownBy(profile);
  if (published) store.saveAux(FILE, published);
}

async function send(stored: Shown, value: number): Promise<void> {
  const tried = Date.now();
  store.saveAux(FILE, { ...stored, tried });
  sending = true;
  const published = shownBy(await server.saveProfile<ProfileRecord>({ deposit: value }).catch(() => null));
  sending = false;
  // If the user has turned publishing off in the meantime, the response must not turn it on again.
  if (!published || !kept().show) return;
  // Stored with the time of the request if the server's value is still outdated. Otherwise a wrong clock or a server
  // that ignores the value would cause a request every few seconds.
  store.saveAux(FILE, due(published, value) ? { ...published, tried } : published);
}

/** Sends the portfolio's value if the published one is outdated. Called every few seconds. */
export function syncDeposit(): void {
  if (sending || !server.signedIn() || !store.leads()) return;
  const published = kept();
  if (!published.show || published.uid !== server.user()?.id) return;
  const value = depositNow();
  if (value !== null && due(published, value) && isOlderThan(published.tried, RETRY_MS)) void send(published, value);
}
