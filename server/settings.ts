import { isIP } from 'node:net';
import { join, resolve } from 'node:path';
import { isEmailAddress, normalizeEmailAddress } from './email/address';
import { OAUTH_PROVIDER_IDS, type OAuthCredentialsByProvider } from './providers/oauth-client';

export interface Settings {
  port: number;
  host: string;
  /** What the server keeps. */
  dataDir: string;
  /** The built page; null when something else serves it. */
  pageDir: string | null;
  /** The market answers from this process instead of from the outside services. */
  simulated: boolean;
  /** It serves its owner alone, who needs no account: the set-up begins with the diary. */
  ownMachine?: boolean;
  /** Market requests a second that one address may send, with a burst of twice as many. */
  marketRate: number;
  /** The mail server and the letters' sender. Without it letters go into `letters/` of the data folder. */
  smtp?: { url: string; from: string; name?: string | undefined };
  /** How many letters the mail server sends in a day. */
  maxEmailsPerDay?: number;
  /** What goes into that folder is also printed. */
  printLetters?: boolean;
  /** The accounts with these addresses are admins. */
  admins?: readonly string[];
  /** Shown in the app; it gets what the admins get. */
  supportMail?: string;
  providers?: OAuthCredentialsByProvider;
  /** Where browsers reach this server, and providers send them back to. Else where it listens. */
  publicUrl?: string;
  /** Addresses of the proxies whose word for a client's address is taken. */
  trustProxy?: string;
  /** In place of `secret.key` of the data folder. */
  secretKey?: string;
  /** For tests, where one address plays many hasty people: only wrong guesses at an account are counted. */
  unlimited?: boolean;
}

/** Made-up figures never get among the real ones. */
export function getDatabasePath({ dataDir, simulated }: Pick<Settings, 'dataDir' | 'simulated'>): string {
  return join(dataDir, simulated ? 'simulated.sqlite' : 'jovimar.sqlite');
}

type Env = Readonly<Record<string, string | undefined>>;

const SHORTEST_SECRET = 32;

function addresses(env: Env, name: string): string[] {
  const list = (env[name] ?? '')
    .split(/[\s,;]+/)
    .filter(Boolean)
    .map(normalizeEmailAddress);
  const wrong = list.find((address) => !isEmailAddress(address));
  if (wrong) throw new Error(`${name}: "${wrong}" is no e-mail address`);
  return list;
}

function smtpOf(env: Env): Settings['smtp'] {
  const url = env['SMTP_URL'];
  if (!url) return undefined;
  // It holds a password, so the complaint doesn't repeat it.
  if (!/^smtps?:\/\//.test(url) || !URL.canParse(url)) throw new Error('SMTP_URL is no smtp:// or smtps:// address');
  // "Jovimar <diary@example.com>" names the sender too.
  const [, name, address] = /^\s*"?([^"<>]*?)"?\s*<([^<>]+)>\s*$/.exec(env['MAIL_FROM'] ?? '') ?? [];
  const [from] = addresses(address ? { MAIL_FROM: address } : env, 'MAIL_FROM');
  if (!from) throw new Error('SMTP_URL needs MAIL_FROM, the address from which letters come');
  return { url, from, name: name || undefined };
}

function mailADayOf(env: Env): number | undefined {
  const given = env['MAIL_A_DAY'];
  if (!given) return undefined;
  if (/^[1-9]\d{0,6}$/.test(given)) return Number(given);
  throw new Error(`MAIL_A_DAY is how many letters your mail server sends in a day, as 500, not "${given}"`);
}

function providersOf(env: Env): OAuthCredentialsByProvider {
  const registered = OAUTH_PROVIDER_IDS.flatMap((id) => {
    const name = `${id.toUpperCase()}_CLIENT`;
    const [clientId, clientSecret] = [env[`${name}_ID`], env[`${name}_SECRET`]];
    if (!clientId !== !clientSecret) throw new Error(`${name}_ID and ${name}_SECRET go together`);
    return clientId ? [[id, { clientId, clientSecret }]] : [];
  });
  return Object.fromEntries(registered);
}

const NAMED_NETWORKS = ['loopback', 'linklocal', 'uniquelocal'];

function isProxy(one: string): boolean {
  const [address = '', bits = '32', ...more] = one.split('/');
  const mostBits = { 0: 0, 4: 32, 6: 128 }[isIP(address)] ?? 0;
  const isNetwork = /^\d+$/.test(bits) && Number(bits) > 0 && Number(bits) <= mostBits && more.length === 0;
  return NAMED_NETWORKS.includes(one) || isNetwork;
}

function proxiesOf(env: Env): string | undefined {
  const given = env['TRUST_PROXY'] || undefined;
  const wrong = given?.split(',').find((one) => !isProxy(one.trim()));
  if (wrong === undefined) return given;
  throw new Error(`TRUST_PROXY is the address of your proxy, as 127.0.0.1, not "${wrong.trim()}"`);
}

function accountsOf(env: Env): Partial<Settings> {
  const publicUrl = env['PUBLIC_URL']?.replace(/\/+$/, '') || undefined;
  if (publicUrl && !(/^https?:/.test(publicUrl) && URL.canParse(publicUrl))) {
    throw new Error(`PUBLIC_URL is no http or https address: ${publicUrl}`);
  }
  const secretKey = env['SECRET_KEY'] || undefined;
  if (secretKey && secretKey.length < SHORTEST_SECRET)
    throw new Error(`SECRET_KEY needs ${SHORTEST_SECRET} characters`);
  return {
    smtp: smtpOf(env),
    maxEmailsPerDay: mailADayOf(env),
    printLetters: true,
    admins: addresses(env, 'ADMINS'),
    supportMail: addresses(env, 'SUPPORT_MAIL')[0],
    providers: providersOf(env),
    publicUrl,
    trustProxy: proxiesOf(env),
    secretKey,
  };
}

export function parseSettings(env: Env): Settings {
  const simulated = env['MARKET'] === 'simulated';
  // A browser keeps a diary for each address, and made-up prices must not close the days of the real one.
  const port = Number(env['PORT'] || (simulated ? 8090 : 8080));
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`PORT is not a port: ${env['PORT']}`);
  const market = env['MARKET'] || 'live';
  if (market !== 'live' && market !== 'simulated') throw new Error(`MARKET is "live" or "simulated", not "${market}"`);
  const accounts = accountsOf(env);
  return {
    port,
    host: env['HOST'] || '127.0.0.1',
    dataDir: resolve(env['DATA_DIR'] || 'data'),
    pageDir: resolve('dist'),
    simulated,
    marketRate: 50,
    ownMachine: !accounts.smtp && Object.keys(accounts.providers ?? {}).length === 0,
    ...accounts,
  };
}
