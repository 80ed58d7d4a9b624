/** The server's settings, and the function that reads them from environment variables. */
import { isIP } from 'node:net';
import { join, resolve } from 'node:path';
import { isEmailAddress, normalizeEmailAddress } from './email/address';
import { OAUTH_PROVIDER_IDS, type OAuthCredentialsByProvider } from './providers/oauth-client';

export interface Settings {
  port: number;
  host: string;
  /** The folder for the database and all other data of the server. */
  dataDir: string;
  /** The folder of the built page; null when another web server provides the page. */
  pageDir: string | null;
  /** Whether prices and all other market data are simulated by this process. */
  simulated: boolean;
  /** Whether the server has only one user, its owner. The app then starts without asking for an account. */
  ownMachine?: boolean;
  /**
   * How many requests per second a client may send for market data. The same number is allowed for reading community
   * posts. A short burst may be twice as large.
   */
  marketRate: number;
  /**
   * The mail server, and the sender of the server's e-mails. Without this setting, e-mails are stored in the folder
   * `letters/` of the data folder.
   */
  smtp?: { url: string; from: string; name?: string | undefined };
  /** How many e-mails the mail server may send per day; by default 500. */
  maxEmailsPerDay?: number;
  /** Whether e-mails are also printed on the console when they are stored in a folder instead of being sent. */
  printLetters?: boolean;
  /** The e-mail addresses of the admins' accounts. */
  admins?: readonly string[];
  /** The support address that the app shows. It also receives the e-mails to the admins. */
  supportMail?: string;
  providers?: OAuthCredentialsByProvider;
  /**
   * The URL under which browsers reach this server. Sign-in providers redirect to it. By default it is the address on
   * which the server listens.
   */
  publicUrl?: string;
  /** The addresses of the reverse proxies that are trusted to report a client's IP address. */
  trustProxy?: string;
  /** The server's secret key. Without this setting, the key in the file `secret.key` of the data folder is used. */
  secretKey?: string;
  /**
   * Switches off most rate limits, for tests that send many requests from one address. Wrong passwords and codes are
   * still counted.
   */
  unlimited?: boolean;
}

/** Returns the path of the database. A simulated market has its own, so that its figures don't mix with real ones. */
export function getDatabasePath({ dataDir, simulated }: Pick<Settings, 'dataDir' | 'simulated'>): string {
  return join(dataDir, simulated ? 'simulated.sqlite' : 'jovimar.sqlite');
}

type Env = Readonly<Record<string, string | undefined>>;

const MIN_SECRET_LENGTH = 32;

function parseEmailAddresses(env: Env, name: string): string[] {
  const list = (env[name] ?? '')
    .split(/[\s,;]+/)
    .filter(Boolean)
    .map(normalizeEmailAddress);
  const wrong = list.find((address) => !isEmailAddress(address));
  if (wrong) throw new Error(`${name}: "${wrong}" is no e-mail address`);
  return list;
}

function parseSmtp(env: Env): Settings['smtp'] {
  const url = env['SMTP_URL'];
  if (!url) return undefined;
  // The message doesn't contain the URL, because that includes a password.
  if (!/^smtps?:\/\//.test(url)) throw new Error('SMTP_URL is no smtp:// or smtps:// address');
  // An unencoded "#", "/" or "?" in the password ends the part of the URL that contains the host. The URL may still be
  // valid, but then the user's name counts as the host.
  if (!URL.canParse(url) || /\/\/[^/?#]*[/?#].*@/.test(url))
    throw new Error('SMTP_URL is no valid address. In its password, special characters are percent-encoded: %23 for #');
  // The address can include a name, as in "Jovimar <diary@example.com>".
  const [, name, address] = /^\s*"?([^"<>]*?)"?\s*<([^<>]+)>\s*$/.exec(env['MAIL_FROM'] ?? '') ?? [];
  const [from] = parseEmailAddresses(address ? { MAIL_FROM: address } : env, 'MAIL_FROM');
  if (!from) throw new Error('SMTP_URL needs MAIL_FROM, the address from which letters come');
  return { url, from, name: name || undefined };
}

function parseMaxEmailsPerDay(env: Env): number | undefined {
  const given = env['MAIL_A_DAY'];
  if (!given) return undefined;
  if (/^[1-9]\d{0,6}$/.test(given)) return Number(given);
  throw new Error(`MAIL_A_DAY is how many letters your mail server sends in a day, as 500, not "${given}"`);
}

function parseOAuthProviders(env: Env): OAuthCredentialsByProvider {
  const registered = OAUTH_PROVIDER_IDS.flatMap((id) => {
    const name = `${id.toUpperCase()}_CLIENT`;
    const [clientId, clientSecret] = [env[`${name}_ID`], env[`${name}_SECRET`]];
    if (!clientId !== !clientSecret) throw new Error(`${name}_ID and ${name}_SECRET go together`);
    return clientId ? [[id, { clientId, clientSecret }]] : [];
  });
  return Object.fromEntries(registered);
}

const NAMED_NETWORKS = ['loopback', 'linklocal', 'uniquelocal'];

function isProxyAddress(one: string): boolean {
  const [address = '', bits = '32', ...more] = one.split('/');
  const mostBits = { 0: 0, 4: 32, 6: 128 }[isIP(address)] ?? 0;
  const isNetwork = /^\d+$/.test(bits) && Number(bits) > 0 && Number(bits) <= mostBits && more.length === 0;
  return NAMED_NETWORKS.includes(one) || isNetwork;
}

function parseTrustedProxies(env: Env): string | undefined {
  const given = env['TRUST_PROXY'] || undefined;
  const wrong = given?.split(',').find((address) => !isProxyAddress(address.trim()));
  if (wrong === undefined) return given;
  throw new Error(`TRUST_PROXY is the address of your proxy, as 127.0.0.1, not "${wrong.trim()}"`);
}

function parseAccountSettings(env: Env): Partial<Settings> {
  const publicUrl = env['PUBLIC_URL']?.replace(/\/+$/, '') || undefined;
  if (publicUrl && !(/^https?:/.test(publicUrl) && URL.canParse(publicUrl))) {
    throw new Error(`PUBLIC_URL is no http or https address: ${publicUrl}`);
  }
  const secretKey = env['SECRET_KEY'] || undefined;
  if (secretKey && secretKey.length < MIN_SECRET_LENGTH)
    throw new Error(`SECRET_KEY needs ${MIN_SECRET_LENGTH} characters`);
  return {
    smtp: parseSmtp(env),
    maxEmailsPerDay: parseMaxEmailsPerDay(env),
    printLetters: true,
    admins: parseEmailAddresses(env, 'ADMINS'),
    supportMail: parseEmailAddresses(env, 'SUPPORT_MAIL')[0],
    providers: parseOAuthProviders(env),
    publicUrl,
    trustProxy: parseTrustedProxies(env),
    secretKey,
  };
}

export function parseSettings(env: Env): Settings {
  const simulated = env['MARKET'] === 'simulated';
  // A browser stores a separate diary for each port. The simulated market has its own port, so that its prices never
  // get into a real diary.
  const port = Number(env['PORT'] || (simulated ? 8090 : 8080));
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`PORT is not a port: ${env['PORT']}`);
  const market = env['MARKET'] || 'live';
  if (market !== 'live' && market !== 'simulated') throw new Error(`MARKET is "live" or "simulated", not "${market}"`);
  const accounts = parseAccountSettings(env);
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
