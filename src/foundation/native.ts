/**
 * Connects the page to the native host, which is the Android app or the Windows program: calls the host's functions,
 * receives their results, and handles the events of the Windows program. The Android app calls functions of `QZ`
 * instead of sending events.
 */
import { getErrorMessage } from './helpers';
import { emit } from './bus';
import { QZ } from './qz';

/**
 * The result of an asynchronous call of the native host. `status` is 1 when done, 0 when cancelled or when there was
 * nothing to do, and negative after a failure. The reason of a failure is in `text` if it is known. For a network
 * request, `status` is the HTTP status and `text` the response.
 */
export interface NativeCallResult {
  status: number;
  text: string | null;
}

type HostFunction = (...args: unknown[]) => unknown;
/** The object that the native host adds to the page before any script runs. Older hosts lack some functions. */
type HostFunctions = Record<string, HostFunction | undefined>;

const page = globalThis as { QZAndroid?: HostFunctions; QZNative?: { _resolve: (id: string, status: number) => void } };
const bridge = page.QZAndroid;

/**
 * The timeouts, in milliseconds, for functions of the native host that are called with `native.call`. Functions that
 * aren't listed have no timeout here. Most of them open a file dialog or a share sheet, which the user can leave open
 * for any time.
 */
const TIMEOUTS_MS: Readonly<Record<string, number | undefined>> = {
  tvHistory: 15_000,
  bestchange: 30_000,
  vaultSave: 20_000,
  copyImage: 20_000,
  saveImage: 60_000,
  bioAuth: 60_000,
  requestNotifPermission: 60_000,
  vaultTradeAllow: 300_000,
  vaultTrade: 300_000,
};

const pendingCalls = new Map<string, (result: NativeCallResult) => void>();
let callCount = 0;

function invoke(functionName: string, args: readonly unknown[]): unknown {
  if (!bridge) throw new Error('no native host');
  const member = bridge[functionName];
  if (typeof member !== 'function') throw new Error(`the host has no ${functionName}`);
  return member.apply(bridge, [...args]);
}

function has(functionName: string): boolean {
  return typeof bridge?.[functionName] === 'function';
}

/**
 * Calls a function of the host and returns its value; undefined without a host, without such a function, or when it
 * throws.
 */
function sync(functionName: string, ...args: unknown[]): unknown {
  try {
    return invoke(functionName, args);
  } catch {
    return undefined;
  }
}

function startCall(functionName: string, args: readonly unknown[]): Promise<NativeCallResult> {
  return new Promise((finish) => {
    const id = `r${++callCount}_${Date.now()}`;
    pendingCalls.set(id, finish);
    try {
      invoke(functionName, [id, ...args]);
    } catch (error) {
      pendingCalls.delete(id);
      finish({ status: -1, text: getErrorMessage(error) });
    }
  });
}

function takePayload(id: string): string | null {
  const text = sync('take', id);
  return typeof text === 'string' ? text : null;
}

/** The host calls this when an asynchronous call has ended. The page then fetches the result's text. */
function resolve(id: string, status: number): void {
  const finish = pendingCalls.get(id);
  if (!finish) return;
  pendingCalls.delete(id);
  finish({ status, text: takePayload(id) });
}

/**
 * Resolves to `answer`, or to a failed result if there is no answer one second after the timeout. The extra second is
 * for network requests: the host applies the same timeout to them, but may start it later, for example after the DNS
 * lookup.
 */
function withHostTimeout(
  ms: number,
  answer: Promise<NativeCallResult>,
  reason: string | null,
): Promise<NativeCallResult> {
  return new Promise((finish) => {
    const timer = setTimeout(() => finish({ status: -1, text: reason }), ms + 1000);
    void answer.then((result) => {
      clearTimeout(timer);
      finish(result);
    });
  });
}

/**
 * Calls a function of the host. If the host doesn't respond within about `timeoutMs` milliseconds, the result has a
 * negative status. If `timeoutMs` is 0, the call has no timeout. The promise never rejects.
 */
export function callNativeWithTimeout(
  timeoutMs: number,
  functionName: string,
  ...args: unknown[]
): Promise<NativeCallResult> {
  const answer = startCall(functionName, args);
  return timeoutMs > 0 ? withHostTimeout(timeoutMs, answer, `timeout ${Math.round(timeoutMs / 1000)} s`) : answer;
}

/**
 * Calls a function of the host asynchronously. The promise never rejects: after a timeout the result has a negative
 * status and no text.
 */
function call(functionName: string, ...args: unknown[]): Promise<NativeCallResult> {
  const answer = startCall(functionName, args);
  const limit = TIMEOUTS_MS[functionName];
  return limit ? withHostTimeout(limit, answer, null) : answer;
}

export const native = {
  /** Whether the page runs in a native host: the Android app or the Windows program. */
  available: bridge != null,
  /** Whether the host is the Windows program. */
  desktop: bridge != null && 'desktop' in bridge,
  /** Whether the Windows program's window is hidden in the system tray. */
  hiddenWin: false,
  call,
  has,
  sync,
};

function setWindowHidden(hidden: boolean): void {
  native.hiddenWin = hidden;
  try {
    if (hidden) QZ.onPause?.();
    else QZ.onResume?.();
  } finally {
    emit(hidden ? 'win:pause' : 'win:resume');
  }
}

/** Handles the events of the Windows program. Unknown events are ignored, because a newer program may send more. */
function handleHostEvent(event: unknown, a: unknown, b: unknown): void {
  switch (event) {
    case 'resolve':
      return resolve(String(a), Number(b));
    case 'back':
      return void QZ.onBack?.();
    case 'openAlerts':
      return QZ.openAlerts?.();
    case 'updateProgress':
      return QZ.onUpdateProgress?.(Number(a), Number(b));
    case 'link':
      return void QZ.server?.oauthLink(a ? String(a) : '');
    case 'pause':
      return setWindowHidden(true);
    case 'resume':
      return setWindowHidden(false);
    case 'netChanged':
      return QZ.net?.changed('windows');
  }
}

page.QZNative = { _resolve: resolve };
if (has('onNative')) sync('onNative', handleHostEvent);
QZ.native = native;
