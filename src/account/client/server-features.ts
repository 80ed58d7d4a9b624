/** What the app's server says that it can do. */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { resetCooldowns } from '../../foundation/network/route';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { getRequestErrorCode } from '../server-error';
import { request } from './requests';

const KEEP_MS = 10 * MINUTE;
/** A server that can't reach the exchanges may do so any moment. */
const LOOK_AGAIN_MS = MINUTE;
/** Tells before the first answer of a start whether the server averaged the exchanges last time. */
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
  // It has no mail server: its letters stay on its own machine.
  'lettersStay',
] as const;

export type OAuthProviders = Readonly<Record<string, boolean>>;

export interface ServerFeatures extends Partial<Record<(typeof FLAGS)[number], boolean>> {
  /** It sends letters. */
  mail: boolean;
  oauth?: OAuthProviders | null;
  /** Days that a deleted account waits. */
  accountGrace?: number;
  /** Only with a simulated market: the path under which the server plays the nodes of the wallets' networks. */
  nodes?: string;
  /** Nothing could be read: the rest says nothing. */
  unknown?: boolean;
}

let known: ServerFeatures | null = null;
let knownAt = -Infinity;
let askedAt = -Infinity;
let asking: Promise<ServerFeatures> | null = null;

function featuresOf({ mailOn, mail, features: listed }: Record<string, unknown>): ServerFeatures {
  const said = recordOrEmpty(listed);
  const { oauth, accountGrace, nodes } = said;
  return {
    mail: Boolean(mailOn) || mail === 'log' || Number(mail) > 0,
    ...Object.fromEntries(FLAGS.map((flag) => [flag, Boolean(said[flag])])),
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
    const before = known;
    known = featuresOf(await request('GET', '/health', null, { timeout: 10_000 }));
    knownAt = Date.now();
    // Its connection to the world is back, which no event of the browser tells where the server is on the same machine.
    if (before?.avg === false && known.avg) resetCooldowns();
    setLocalItem(AVERAGES, known.avg ? '1' : '0');
    return known;
  } catch (error) {
    // Somebody has signed in or out meanwhile, which changes nothing of what the server can do.
    if (getRequestErrorCode(error) === 'cancelled') return await ask();
    return { mail: true, unknown: true };
  } finally {
    asking = null;
  }
}

function fresh(at: number): boolean {
  return !isOlderThan(at, known?.avg === false ? LOOK_AGAIN_MS : KEEP_MS);
}

export function features(): Promise<ServerFeatures> {
  if (asking) return asking;
  if (known && fresh(knownAt)) return Promise.resolve(known);
  return (asking = ask());
}

export function featuresNow(): ServerFeatures | null {
  return known;
}

export function hasAvg(): boolean {
  if (!fresh(askedAt)) void features();
  return known ? Boolean(known.avg) : getLocalItem(AVERAGES) === '1';
}

/** Which providers' sign-ins the server offers; null until it has said. */
export function oauthProviders(): OAuthProviders | null {
  return known?.oauth ?? null;
}
