/** What the app's server supports, as reported by its `/health` endpoint. */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { resetCooldowns } from '../../foundation/network/route';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { getRequestErrorCode } from '../server-error';
import { request } from './requests';

const KEEP_MS = 10 * MINUTE;
/** While the server can't reach the exchanges, its features are fetched again after this time. */
const LOOK_AGAIN_MS = MINUTE;
/**
 * Stores whether the server averaged prices last time. This is used until the first response after the app has started.
 */
const AVERAGES = 'qz-avg';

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
  /** Whether the server can send emails. */
  mail: boolean;
  oauth?: OAuthProviders | null;
  /** The number of days until a deleted account is finally removed. */
  accountGrace?: number;
  /** Only with a simulated market: the path under which the server simulates the nodes of blockchains. */
  nodes?: string;
  /** The server couldn't be reached, so the other fields mean nothing. */
  unknown?: boolean;
}

let known: ServerFeatures | null = null;
let knownAt = -Infinity;
let askedAt = -Infinity;
let asking: Promise<ServerFeatures> | null = null;

function featuresOf({ mailOn, mail, features: listed }: Record<string, unknown>): ServerFeatures {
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

async function ask(): Promise<ServerFeatures> {
  askedAt = Date.now();
  try {
    const previousFeatures = known;
    known = featuresOf(await request('GET', '/health', null, { timeout: 10_000 }));
    knownAt = Date.now();
    // The server can reach the exchanges again. If it runs on this machine, the browser doesn't report the restored
    // connection, so the cooldowns are ended here.
    if (previousFeatures?.avg === false && known.avg) resetCooldowns();
    setLocalItem(AVERAGES, known.avg ? '1' : '0');
    return known;
  } catch (error) {
    // The user has signed in or out meanwhile, which doesn't change the server's features.
    if (getRequestErrorCode(error) === 'cancelled') return await ask();
    return { mail: true, unknown: true };
  } finally {
    asking = null;
  }
}

function fresh(moment: number): boolean {
  return !isOlderThan(moment, known?.avg === false ? LOOK_AGAIN_MS : KEEP_MS);
}

/** Returns the server's features from the cache or fetches them. */
export function features(): Promise<ServerFeatures> {
  if (asking) return asking;
  if (known && fresh(knownAt)) return Promise.resolve(known);
  return (asking = ask());
}

/** Returns the cached features, or null before the first response. */
export function featuresNow(): ServerFeatures | null {
  return known;
}

/** Whether the server averages prices over exchanges. */
export function hasAvg(): boolean {
  if (!fresh(askedAt)) void features();
  return known ? Boolean(known.avg) : getLocalItem(AVERAGES) === '1';
}

/** The providers of the quick sign-in (OAuth) that the server supports; null before its first response. */
export function oauthProviders(): OAuthProviders | null {
  return known?.oauth ?? null;
}
