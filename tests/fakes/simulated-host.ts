/**
 * A simulated native host, for tests and for trying the app by hand: the Android app's or the Windows program's side of
 * the bridge.
 */
import { createUpdater } from './host-update';
import { createVault, type VaultWorld } from './host-vault';

export interface HostResult {
  status: number;
  text?: string | null;
}

/** The host's storage. `set` throws if there is no space. */
export interface TextStorage {
  get(name: string): string | null | undefined;
  set(name: string, text: string): unknown;
  delete(name: string): unknown;
}

export type HostKind = 'android' | 'windows';
type HostFunction = (...args: never[]) => unknown;

export interface HostOptions {
  kind: HostKind;
  /** The names of functions that this host doesn't have, to simulate an older version of it. */
  lacks?: readonly string[];
  store?: TextStorage;
  /** Sends the vault's requests to simulated exchanges. Without it, these requests fail. */
  world?: VaultWorld;
  /** Replaces functions of the host by their names. An asynchronous one returns {status, text} or a promise of it. */
  answer?: Readonly<Record<string, HostFunction>>;
  log?: (operation: string, args: readonly unknown[]) => void;
}

interface Page {
  QZNative?: { _resolve(id: string, status: number): void };
  QZ?: { onUpdateProgress?(done: number, total: number): void };
}

/** The prefix for the names of records that a real host encrypts. No name of an ordinary file begins with it. */
const SEALED = 'sealed/';
const ONLY: Readonly<Record<HostKind, readonly string[]>> = {
  android: ['takeAction', 'bioStatus', 'bioAuth', 'bestchange', 'tvHistory', 'shareFile'],
  windows: ['trayStatus', 'desktop', 'desktopSet', 'saveImageAs', 'copyImage', 'onNative'],
};

const nothing = (): void => {};
const saved = (name: string): HostResult => ({ status: 1, text: name });
const rate = (rate: number) => ({ rate, exch: 'Exchanger', reviews: 9000 });

function tryToStore(texts: TextStorage, name: string, text: string): boolean {
  try {
    texts.set(name, text);
    return true;
  } catch {
    return false;
  }
}

function createSyncFunctions(kind: HostKind, texts: TextStorage): Record<string, HostFunction> {
  const windows = kind === 'windows';
  const settings: Record<string, unknown> = { frame: true, closeToTray: true, autostart: false };
  const info = windows
    ? { platform: kind, version: '5.0.0', release: '10.0.22631', model: 'PC', arch: 'x64', desktop: true }
    : { platform: kind, version: '5.0.0', versionCode: 500, release: '14', model: 'Phone', arch: 'arm64' };
  return {
    readFile: (name: string) => texts.get(name) ?? null,
    writeFile: (name: string, text: string) => tryToStore(texts, name, text),
    deleteFile: (name: string) => void texts.delete(name),
    secretRead: (name: string) => texts.get(SEALED + name) ?? null,
    secretWrite: (name: string, text: string) => tryToStore(texts, SEALED + name, text),
    secretDelete: (name: string) => void texts.delete(SEALED + name),
    info: () => JSON.stringify(info),
    takeLink: () => '',
    takeAction: () => '',
    isNightMode: () => true,
    notifPermission: () => 'granted',
    bioStatus: () => 'ok',
    desktop: () => JSON.stringify(settings),
    desktopSet: (name: string, value: unknown) => {
      settings[name] = value;
      return true;
    },
    ...Object.fromEntries(
      [
        'setSystemBars',
        'keepScreenOn',
        'haptic',
        'openUrl',
        'openReader',
        'openChart',
        'copyText',
        'notify',
        'notifyKind',
        'syncAlerts',
        'trayStatus',
      ].map((name) => [name, nothing]),
    ),
  };
}

async function sendRequest(
  method: string,
  url: string,
  headers: string,
  body: string,
  ms: number,
): Promise<HostResult> {
  const answer = await fetch(url, {
    method,
    headers: JSON.parse(headers) as Record<string, string>,
    body: body || null,
    signal: AbortSignal.timeout(ms),
  });
  return { status: answer.status, text: await answer.text() };
}

/**
 * Returns the default asynchronous functions. Saving, sharing and permission requests succeed at once, and the dialog
 * for opening files is cancelled. Only `http` and `httpEx` send requests.
 */
function createAsyncFunctions(): Record<string, HostFunction> {
  return {
    http: (url: string, ms: number) => sendRequest('GET', url, '{}', '', ms),
    httpEx: sendRequest,
    saveDocument: saved,
    saveImage: saved,
    saveImageAs: (name: string): HostResult => saved(`C:\\Users\\me\\Pictures\\Jovimar\\${name}`),
    copyImage: (): HostResult => ({ status: 1 }),
    openDocuments: (): HostResult => ({ status: 0 }),
    requestNotifPermission: (): HostResult => ({ status: 1, text: 'granted' }),
    bestchange: (): HostResult => ({
      status: 1,
      text: JSON.stringify({ ts: Date.now(), buy: rate(81.4), sell: rate(79.8) }),
    }),
    tvHistory: (list: string): HostResult => {
      const asked = JSON.parse(list) as { key: string }[];
      return {
        status: 1,
        text: JSON.stringify(Object.fromEntries(asked.map(({ key }) => [key, { error: 'no data' }]))),
      };
    },
    shareText: (): HostResult => ({ status: 1 }),
    shareFile: (): HostResult => ({ status: 1 }),
    bioAuth: (): HostResult => ({ status: 1 }),
  };
}

export interface Host {
  /** Must be set as `QZAndroid` before the page's scripts run. */
  bridge: Record<string, (...args: unknown[]) => unknown>;
  /**
   * Sends an event of the Windows program to the page, such as "back", "pause" or "netChanged". Does nothing in the
   * Android app.
   */
  tell(event: string, a?: unknown, b?: unknown): void;
  /**
   * Sends the result of an asynchronous call to the page. Tests use this to send results twice, in another order, or
   * with an unknown id.
   */
  finish(id: string, answer: HostResult): void;
}

export function createHost({
  kind,
  lacks = [],
  store = new Map<string, string>(),
  world,
  answer = {},
  log,
}: HostOptions): Host {
  const payloads = new Map<string, string | null>();
  let handler: ((event: string, a?: unknown, b?: unknown) => void) | undefined;

  const finish = (id: string, { status, text = null }: HostResult): void => {
    payloads.set(id, text);
    if (kind === 'windows') handler?.('resolve', id, status);
    else (globalThis as Page).QZNative?._resolve(id, status);
  };
  const waiting =
    (operation: HostFunction) =>
    (id: unknown, ...args: unknown[]): void => {
      new Promise<HostResult>((done) => {
        done(operation(...(args as never[])) as HostResult);
      })
        .catch((error: unknown) => ({ status: -1, text: String(error) }))
        .then((result) => finish(String(id), result));
    };

  const keys = createVault(store, world);
  const updates = createUpdater((done, total) => {
    if (kind === 'windows') handler?.('updateProgress', done, total);
    else (globalThis as Page).QZ?.onUpdateProgress?.(done, total);
  });
  const lasting = { ...createAsyncFunctions(), ...keys.later, ...updates.later };
  const bridge: Host['bridge'] = {};
  for (const [name, usual] of Object.entries({
    ...createSyncFunctions(kind, store),
    ...keys.atOnce,
    ...updates.atOnce,
    ...lasting,
  })) {
    const operation = answer[name] ?? usual;
    const member = name in lasting ? waiting(operation) : (operation as (...args: unknown[]) => unknown);
    bridge[name] = (...args) => {
      log?.(name, name in lasting ? args.slice(1) : args);
      return member(...args);
    };
  }
  bridge['take'] = (id) => {
    const text = payloads.get(String(id)) ?? null;
    payloads.delete(String(id));
    return text;
  };
  bridge['onNative'] = (listener) => {
    handler = listener as typeof handler;
  };
  // The page checks whether a function exists, so functions that this host lacks are removed.
  for (const name of [...ONLY[kind === 'android' ? 'windows' : 'android'], ...lacks]) delete bridge[name];
  return { bridge, tell: (event, a, b) => handler?.(event, a, b), finish };
}
