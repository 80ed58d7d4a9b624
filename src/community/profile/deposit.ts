/** The value of the open portfolio on the profile, for an owner who has turned that on. */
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

/** What the server holds for the account `uid`. */
interface Shown {
  uid?: string | undefined;
  show?: boolean;
  usd?: number | null;
  at?: number;
  /** When a send began that hasn't settled the matter. */
  tried?: number;
}

let sending = false;

function kept(): Shown {
  const stored = store.loadAux(FILE);
  return recordOrEmpty(stored);
}

/** Null from a server that shows no deposits. */
function shownBy(profile: ProfileRecord | null | undefined): Shown | null {
  if (profile?.depositShow === undefined) return null;
  const { depositShow: show, deposit } = profile;
  const at = deposit ? Date.parse(deposit.at) || Date.now() : 0;
  return { uid: server.user()?.id, show, usd: deposit?.usd ?? null, at };
}

function due({ usd, at = 0 }: Shown, value: number): boolean {
  const held = Number(usd);
  const close = Math.abs(value - held) <= Math.max(1, CLOSE_SHARE * Math.abs(held));
  return !(close && Date.now() - at < FRESH_MS);
}

/** In whole dollars; null while the portfolio has no value. */
export function depositNow(): number | null {
  const usd = state.live?.usd ?? NaN;
  return Number.isFinite(usd) ? Math.max(0, Math.round(usd)) : null;
}

/** Takes the server's word from one's own profile. */
export function depositSeen(profile: ProfileRecord | null | undefined): void {
  const shown = shownBy(profile);
  if (shown) store.saveAux(FILE, shown);
}

async function send(before: Shown, value: number): Promise<void> {
  const tried = Date.now();
  store.saveAux(FILE, { ...before, tried });
  sending = true;
  const shown = shownBy(await server.saveProfile<ProfileRecord>({ deposit: value }).catch(() => null));
  sending = false;
  // Once the owner has turned it off, an older answer doesn't turn it on again.
  if (!shown || !kept().show) return;
  // With clocks that differ, or a server that kept nothing, every tick would send again.
  store.saveAux(FILE, due(shown, value) ? { ...shown, tried } : shown);
}

/** Asked on every tick. */
export function syncDeposit(): void {
  if (sending || !server.signedIn() || !store.leads()) return;
  const shown = kept();
  if (!shown.show || shown.uid !== server.user()?.id) return;
  const value = depositNow();
  if (value !== null && due(shown, value) && isOlderThan(shown.tried, RETRY_MS)) void send(shown, value);
}
