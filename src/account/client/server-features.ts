/** What the app's server supports, as reported by its `/health` endpoint. */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { resetRouteCooldowns } from '../../foundation/network/route';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { getRequestErrorCode } from '../server-error';
import { requestAppServer } from './requests';

const MAX_AGE_MS = 10 * MINUTE;
/** While the server can't reach the exchanges, its features are fetched again after this time. */
const RETRY_MS = MINUTE;
/**
 * The local storage key for whether the server calculates average prices over several exchanges. After a start of the
 * app, the stored value is used until the server has responded.
 */
const AVERAGES_STORAGE_KEY = 'qz-avg';

const FLAGS = [
  'candles',
  'alerts',
  'articles',
  'share',
  'totp',
  'avg',
  'voiceAbout',
  'voicePics',
  'fxRates',
  'replyReactions',
  'newsSource',
  // The server sends no emails but saves them on its own machine, for example during development.
  'lettersStay',
] as const;

export type OAuthProviders = Readonly<Record<string, boolean>>;

export interface ServerFeatures extends Partial<Record<(typeof FLAGS)[number], boolean>> {
  /**
   * Whether the server accepts emails to send. Also true if it only saves them (see `lettersStay`), and while the
   * server can't be reached.
   */
  mail: boolean;
  oauth?: OAuthProviders | null;
  /** The number of days until a deleted account is finally removed. */
  accountGrace?: number;
  /**
   * The path under which the server simulates the nodes of blockchains. Missing unless the server simulates the market.
   */
  nodes?: string;
  /** The server couldn't be reached, so the other fields mean nothing. */
  unknown?: boolean;
}

let cachedFeatures: ServerFeatures | null = null;
let cachedAt = -Infinity;
let requestedAt = -Infinity;
let pendingRequest: Promise<ServerFeatures> | null = null;

function parseServerFeatures({ mailOn, mail, features: listed }: Record<string, unknown>): ServerFeatures {
  const featureRecord = recordOrEmpty(listed);
  const { oauth, accountGrace, nodes } = featureRecord;
  return {
    mail: Boolean(mailOn) || mail === 'log' || Number(mail) > 0,
    ...Object.fromEntries(FLAGS.map((flag) => [flag, Boolean(featureRecord[flag])])),
    oauth: isRecord(oauth)
      ? { google: Boolean(oauth['google']), yandex: Boolean(oauth['yandex']), mailru: Boolean(oauth['mailru']) }
      : null,
    accountGrace: Math.max(0, Number(accountGrace) || 0),
    ...(typeof nodes === 'string' && nodes.startsWith('/') && { nodes }),
  };
}

async function fetchServerFeatures(): Promise<ServerFeatures> {
  requestedAt = Date.now();
  try {
    const previousFeatures = cachedFeatures;
    cachedFeatures = parseServerFeatures(await requestAppServer('GET', '/health', null, { timeout: 10_000 }));
    cachedAt = Date.now();
    // The server can reach the exchanges again. If it runs on this machine, the browser doesn't report the restored
    // connection, so the cooldowns are ended here.
    if (previousFeatures?.avg === false && cachedFeatures.avg) resetRouteCooldowns();
    setLocalItem(AVERAGES_STORAGE_KEY, cachedFeatures.avg ? '1' : '0');
    return cachedFeatures;
  } catch (error) {
    // The request was cancelled because the user has signed in or out meanwhile. It is repeated, because the server's
    // features are still the same.
    if (getRequestErrorCode(error) === 'cancelled') return await fetchServerFeatures();
    return { mail: true, unknown: true };
  } finally {
    pendingRequest = null;
  }
}

function isFresh(moment: number): boolean {
  return !isOlderThan(moment, cachedFeatures?.avg === false ? RETRY_MS : MAX_AGE_MS);
}

/**
 * Returns the server's features from the cache or fetches them. Never fails: if the server can't be reached, `unknown`
 * is true in the result.
 */
export function loadServerFeatures(): Promise<ServerFeatures> {
  if (pendingRequest) return pendingRequest;
  if (cachedFeatures && isFresh(cachedAt)) return Promise.resolve(cachedFeatures);
  return (pendingRequest = fetchServerFeatures());
}

/** Returns the cached features, or null before the first response. */
export function getCachedServerFeatures(): ServerFeatures | null {
  return cachedFeatures;
}

/**
 * Whether the server averages prices over exchanges, as last reported. If the report is old, the features are fetched
 * again in the background.
 */
export function hasServerAveragePrices(): boolean {
  if (!isFresh(requestedAt)) void loadServerFeatures();
  return cachedFeatures ? Boolean(cachedFeatures.avg) : getLocalItem(AVERAGES_STORAGE_KEY) === '1';
}

/**
 * The providers of the quick sign-in (OAuth), each with whether the server supports it. Null before the server's first
 * response, or if the response doesn't list them.
 */
export function getOAuthProviders(): OAuthProviders | null {
  return cachedFeatures?.oauth ?? null;
}
