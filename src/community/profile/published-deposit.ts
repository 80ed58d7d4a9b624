/** Publishes the value of the open portfolio in the user's profile, if the user has allowed it. */
import { server } from '../../account/server';
import { state } from '../../app/state';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ProfileRecord } from '../rules/records';

const RECORD_NAME = 'qz-deposit';
const MAX_AGE = 30 * 60_000;
const RETRY_INTERVAL = 2 * 60_000;
const TOLERANCE = 0.02;

/**
 * What the user's profile shows about the portfolio's value, as stored on this device. `uid` is the id of the user's
 * account.
 */
interface StoredDeposit {
  uid?: string | undefined;
  show?: boolean;
  usd?: number | null;
  at?: number;
  /**
   * When the app last tried to send the portfolio's value, in milliseconds since 1970. The next attempt is made
   * `RETRY_INTERVAL` later at the earliest. Removed when the server has the current value, or when the profile is
   * loaded again.
   */
  tried?: number;
}

let isSending = false;

function readStoredDeposit(): StoredDeposit {
  const stored = store.loadAux(RECORD_NAME);
  return recordOrEmpty(stored);
}

/**
 * Returns what a profile shows about the portfolio's value, and whether the user publishes it. Null if there is no
 * profile or the server doesn't support publishing this value.
 */
function getDepositOfProfile(profile: ProfileRecord | null | undefined): StoredDeposit | null {
  if (profile?.depositShow === undefined) return null;
  const { depositShow: show, deposit } = profile;
  const at = deposit ? Date.parse(deposit.at) || Date.now() : 0;
  return { uid: server.user()?.id, show, usd: deposit?.usd ?? null, at };
}

function isOutdated({ usd, at = 0 }: StoredDeposit, value: number): boolean {
  const publishedValue = Number(usd);
  const isClose = Math.abs(value - publishedValue) <= Math.max(1, TOLERANCE * Math.abs(publishedValue));
  return !(isClose && Date.now() - at < MAX_AGE);
}

/** The portfolio's current value in whole dollars, or null while it isn't known. */
export function getPortfolioValueToPublish(): number | null {
  const usd = state.live?.usd ?? NaN;
  return Number.isFinite(usd) ? Math.max(0, Math.round(usd)) : null;
}

/**
 * Stores on this device what the user's own profile says about the published portfolio value.
 * `updatePublishedPortfolioValue` compares this with the current value.
 */
export function storePublishedPortfolioValue(profile: ProfileRecord | null | undefined): void {
  const published = getDepositOfProfile(profile);
  if (published) store.saveAux(RECORD_NAME, published);
}

async function sendDeposit(stored: StoredDeposit, value: number): Promise<void> {
  const tried = Date.now();
  store.saveAux(RECORD_NAME, { ...stored, tried });
  isSending = true;
  const published = getDepositOfProfile(await server.saveProfile<ProfileRecord>({ deposit: value }).catch(() => null));
  isSending = false;
  // If the user has turned publishing off in the meantime, the response must not turn it on again.
  if (!published || !readStoredDeposit().show) return;
  // If the server's response still contains an outdated value, the time of this request is stored, too. Otherwise a
  // wrong clock or a server that ignores the value would cause a request every few seconds.
  store.saveAux(RECORD_NAME, isOutdated(published, value) ? { ...published, tried } : published);
}

/** Sends the portfolio's value if the user publishes it and the published one is outdated. Called every few seconds. */
export function updatePublishedPortfolioValue(): void {
  if (isSending || !server.signedIn() || !store.leads()) return;
  const published = readStoredDeposit();
  if (!published.show || published.uid !== server.user()?.id) return;
  const value = getPortfolioValueToPublish();
  if (value !== null && isOutdated(published, value) && isOlderThan(published.tried, RETRY_INTERVAL))
    void sendDeposit(published, value);
}
