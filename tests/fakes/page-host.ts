/**
 * Simulates a native host inside the page if its address has "?host=android" or "?host=windows". Must run before the
 * app's scripts. The host's files are stored in `localStorage` with a prefix of their own.
 */
import { canRequestThroughRelay } from '../../src/foundation/network/hosts';
import { pickInBrowser, saveInBrowser } from './browser-files';
import { createHost, type HostResult, type TextStorage } from './simulated-host';
import type { VaultWorld } from './host-vault';

const FILES = 'host:';
/**
 * The names of records with candles. Such a record isn't saved if `localStorage` would then have more than
 * `CANDLES_UP_TO` characters. `localStorage` is much smaller than the storage of a real device, and the diary needs the
 * rest of it.
 */
const CANDLES = /^qz-(?:c|mkt-1h)-/;
const CANDLES_UP_TO = 4_000_000;

interface Shell {
  onPause?(): void;
  onResume?(): void;
  onBack?(): boolean;
}

/**
 * The page's global variables. The functions of `host` can be called in the browser's console. They simulate what the
 * user does outside the page, such as pressing the back button of an Android phone.
 */
const page = globalThis as {
  QZAndroid?: unknown;
  QZ_SERVER_BASE?: string;
  QZ?: Shell;
  host?: Record<'pause' | 'resume' | 'back', () => unknown>;
};

function lettersStored(): number {
  return Object.entries<string>(localStorage).reduce((sum, [key, text]) => sum + key.length + text.length, 0);
}

const store: TextStorage = {
  get: (name) => localStorage.getItem(FILES + name),
  set: (name, text) => {
    if (CANDLES.test(name) && lettersStored() + text.length > CANDLES_UP_TO) throw new Error('No room for candles');
    localStorage.setItem(FILES + name, text);
  },
  delete: (name) => localStorage.removeItem(FILES + name),
};

/**
 * Sends a request of the native host. The browser would block many requests from a page to other servers, so those that
 * the relay of the app's server accepts are sent through it.
 */
async function ask(method: string, url: string, headers: string, body: string, ms: number): Promise<HostResult> {
  const relayed = canRequestThroughRelay(url);
  const answer = await fetch(relayed ? `${page.QZ_SERVER_BASE}/v1/relay?u=${encodeURIComponent(url)}` : url, {
    method,
    headers: relayed ? { 'X-Relay-Headers': headers } : (JSON.parse(headers) as Record<string, string>),
    body: body || null,
    signal: AbortSignal.timeout(ms),
  });
  return { status: answer.status, text: await answer.text() };
}

/** The path of the server's simulated exchange accounts. Missing until the server has reported it. */
let accounts: string | undefined;

const world: VaultWorld = {
  async ask(request, ms) {
    const server = page.QZ_SERVER_BASE;
    accounts ??= (await (await fetch(`${server}/v1/health`)).json()).features?.accounts;
    if (!accounts) return { status: -1, text: 'this server simulates no accounts' };
    const { text } = await ask(
      'POST',
      server + accounts,
      '{"Content-Type":"application/json"}',
      JSON.stringify(request),
      ms,
    );
    return JSON.parse(text ?? '') as HostResult;
  },
  confirm: (question) => confirm(question),
};

/**
 * The number of arguments that are logged in the console for calls of these functions. Their other arguments may
 * contain keys, passwords, tokens or the whole diary. Calls of other functions are logged with all arguments.
 */
const SHOWN: Readonly<Record<string, number | undefined>> = {
  vaultSave: 1,
  secretWrite: 1,
  writeFile: 1,
  http: 0,
  httpEx: 1,
  syncAlerts: 0,
  copyText: 0,
  openUrl: 0,
  saveDocument: 1,
  saveImage: 1,
  saveImageAs: 1,
  copyImage: 0,
  shareFile: 1,
};

const kind = new URLSearchParams(location.search).get('host');
if (kind === 'android' || kind === 'windows') {
  const { bridge, tell } = createHost({
    kind,
    store,
    world,
    answer: {
      http: (url: string, ms: number) => ask('GET', url, '{}', '', ms),
      httpEx: ask,
      saveDocument: saveInBrowser,
      saveImage: saveInBrowser,
      saveImageAs: (name: string, mime: string, base64: string) => ({
        ...saveInBrowser(name, mime, base64),
        text: `C:\\Users\\me\\Pictures\\Jovimar\\${name}`,
      }),
      openDocuments: pickInBrowser,
      openUrl: (address: string) => void window.open(address, '_blank', 'noopener'),
      // "&action=update" in the address simulates that the app was opened by the notification about an update.
      takeAction: () => new URLSearchParams(location.search).get('action') ?? '',
      isNightMode: () => matchMedia('(prefers-color-scheme: dark)').matches,
    },
    log: (operation, args) => console.debug('host', operation, ...args.slice(0, SHOWN[operation] ?? args.length)),
  });
  page.QZAndroid = bridge;
  const windows = kind === 'windows';
  page.host = {
    // On Windows this minimises the program to the tray.
    pause: () => (windows ? tell('pause') : page.QZ?.onPause?.()),
    resume: () => (windows ? tell('resume') : page.QZ?.onResume?.()),
    // Returns false on Android if the app would be closed.
    back: () => (windows ? tell('back') : page.QZ?.onBack?.()),
  };
}
