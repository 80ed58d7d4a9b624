import { errorMessage } from './helpers';
import { QZ } from './qz';

/** How every asynchronous host operation ends: 1 done, 0 cancelled or nothing to do, below 0 failed (the reason in `text`). */
export interface BridgeResult {
  status: number;
  text: string | null;
}

type Member = (...args: unknown[]) => unknown;
/** The object that the host puts on the page before any script runs. Older hosts have fewer members. */
type Bridge = Record<string, Member | undefined>;

const page = globalThis as { QZAndroid?: Bridge; QZNative?: { _resolve: (id: string, status: number) => void } };
const bridge = page.QZAndroid;

/**
 * Ms after which the page gives up what a host does by itself, or asks in a window of the system. A file's dialog and a
 * share sheet stay open as long as the person likes.
 */
const LIMITS: Readonly<Record<string, number | undefined>> = {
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

const pending = new Map<string, (result: BridgeResult) => void>();
let calls = 0;

function invoke(operation: string, args: readonly unknown[]): unknown {
  if (!bridge) throw new Error('no native host');
  const member = bridge[operation];
  if (typeof member !== 'function') throw new Error(`the host has no ${operation}`);
  return member.apply(bridge, [...args]);
}

function has(operation: string): boolean {
  return typeof bridge?.[operation] === 'function';
}

/** The operation's own return value; undefined without a host, without such an operation, or when it throws. */
function sync(operation: string, ...args: unknown[]): unknown {
  try {
    return invoke(operation, args);
  } catch {
    return undefined;
  }
}

function begin(operation: string, args: readonly unknown[]): Promise<BridgeResult> {
  return new Promise((finish) => {
    const id = `r${++calls}_${Date.now()}`;
    pending.set(id, finish);
    try {
      invoke(operation, [id, ...args]);
    } catch (error) {
      pending.delete(id);
      finish({ status: -1, text: errorMessage(error) });
    }
  });
}

function takePayload(id: string): string | null {
  const text = sync('take', id);
  return typeof text === 'string' ? text : null;
}

/** The host signals the end of a call; the page then fetches the payload by itself. */
function resolve(id: string, status: number): void {
  const finish = pending.get(id);
  if (!finish) return;
  pending.delete(id);
  finish({ status, text: takePayload(id) });
}

/** A second more than the host should need: its own limit doesn't cover the look-up of a name, for one. */
function within(ms: number, answer: Promise<BridgeResult>, reason: string | null): Promise<BridgeResult> {
  return new Promise((finish) => {
    const timer = setTimeout(() => finish({ status: -1, text: reason }), ms + 1000);
    void answer.then((result) => {
      clearTimeout(timer);
      finish(result);
    });
  });
}

/** A call that the page gives up after a limit of its own. */
export function nativeTimed(timeoutMs: number, operation: string, ...args: unknown[]): Promise<BridgeResult> {
  const answer = begin(operation, args);
  return timeoutMs > 0 ? within(timeoutMs, answer, `timeout ${Math.round(timeoutMs / 1000)} s`) : answer;
}

/** Never fails. A host that doesn't answer within the operation's limit has failed, and gives no reason. */
function call(operation: string, ...args: unknown[]): Promise<BridgeResult> {
  const answer = begin(operation, args);
  const limit = LIMITS[operation];
  return limit ? within(limit, answer, null) : answer;
}

export const native = {
  /** A host is there: the Android app or the Windows program. */
  available: bridge != null,
  /** It is the Windows program. */
  desktop: bridge != null && 'desktop' in bridge,
  /** The Windows window is hidden in the tray. */
  hiddenWin: false,
  call,
  has,
  sync,
};

function hide(hidden: boolean): void {
  native.hiddenWin = hidden;
  try {
    if (hidden) QZ.onPause?.();
    else QZ.onResume?.();
  } finally {
    QZ.emit(hidden ? 'win:pause' : 'win:resume');
  }
}

/** What the Windows host reports; anything that it may add later is ignored. */
function hear(event: unknown, a: unknown, b: unknown): void {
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
      return hide(true);
    case 'resume':
      return hide(false);
    case 'netChanged':
      return QZ.net?.changed('windows');
  }
}

page.QZNative = { _resolve: resolve };
if (has('onNative')) sync('onNative', hear);
QZ.native = native;
