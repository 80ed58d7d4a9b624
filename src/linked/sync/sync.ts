/** Brings the open portfolio up to its account. One sync runs at a time; whoever asks meanwhile shares it. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { AccountLink, Diary } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { errorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { type ApplyResult, applySnapshot } from '../history/apply-snapshot';
import { getLinkErrorCode, LinkError, noKey } from '../link/errors';
import { isWallet } from '../link/exchanges';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { link, mixed, needsHistory, getReadingStart } from '../link/link';
import type { LinkedAccountSnapshot } from '../link/types';
import { keyFor } from '../vault/keys';
import { read } from './read-account';
import { CancellableReading } from './cancellable-reading';

export interface SyncResult extends Partial<ApplyResult> {
  /** Another portfolio is open by now, or this one is no longer linked: nothing was written. */
  skipped?: true;
  /** The device couldn't write the diary, and has said so. */
  unsaved?: true;
}

const SKIPPED: SyncResult = { added: 0, updated: 0, skipped: true };

/** The exchanges' lists of an ordinary reading go back no further. */
const TOLD = 89 * DAY;

/** As after an old copy was restored: the money of the days that nobody tells would be the income of this one. */
const hasRested = (of: AccountLink): boolean => !isWallet(of) && isOlderThan(getReadingStart(of), TOLD);
const isReadWhole = (of: AccountLink): boolean => needsHistory(of) || hasRested(of) || mixed(engine.get(), of);

let running: { done: Promise<SyncResult>; of: AccountLink; history: boolean; watch: CancellableReading } | null = null;
/** The portfolio whose reading was stopped: the next one begins when the person asks for it, also after a look elsewhere. */
let halted: string | null = null;
const openId = (): string => engine.get()?.pfId ?? '';

export const busy = (): boolean => running !== null;
export const busyHistory = (): boolean => running?.history === true;
export const getReadingProgress = (): number => running?.watch.part ?? 0;
/** Where the history was there already, the account's news go on coming. */
export const isReadingStopped = (of: AccountLink): boolean => halted === openId() && isReadWhole(of);

/** What another portfolio's reading gave would be thrown away, and the open one would wait for it. */
export function stopOtherReadings(): void {
  if (running && running.of !== link()) running.watch.stop();
}

export function stopReading(): void {
  halted = openId();
  running?.watch.stop();
}

/** Into the open portfolio. */
export function apply(into: AccountLink, snapshot: LinkedAccountSnapshot): ApplyResult {
  const doc = engine.get();
  if (!doc) throw new Error('No diary is open');
  const applied = applySnapshot(doc, into, snapshot, (id) => app.prices[id]?.p);
  engine.replay();
  return applied;
}

async function run(
  doc: Diary,
  of: AccountLink,
  keyId: string,
  whole: boolean,
  watch: CancellableReading,
): Promise<SyncResult> {
  const at = Date.now();
  const { pfId } = doc;
  const { hint } = of;
  const isStillOpen = (): boolean => engine.get() === doc && doc.pfId === pfId && link(doc) === of && of.hint === hint;
  let applied: ApplyResult;
  try {
    const snapshot = await watch.over(read(of, keyId, at, whole, watch)).finally(() => (running = null));
    if (!isStillOpen()) return SKIPPED;
    applied = apply(of, snapshot);
    snapshot.commit?.(of);
  } catch (error) {
    if (getLinkErrorCode(error) === 'stopped' && !isStillOpen()) return SKIPPED;
    if (isStillOpen()) {
      const code = getLinkErrorCode(error);
      const err = code === 'nokey' || code === 'stopped' ? code : errorMessage(error);
      Object.assign(of, { err, errAt: Date.now() });
      app.save();
    }
    emit('api:error', error);
    throw error;
  }
  Object.assign(of, { lastOk: at, err: '', n: parseNonNegativeNumber(of.n) + 1 });
  const result: SyncResult = (await app.afterDataChange()) ? applied : { ...applied, unsaved: true };
  emit('api:synced', result);
  return result;
}

export function sync({ history = false }: { history?: boolean } = {}): Promise<SyncResult> {
  if (running) return running.done;
  const doc = engine.get();
  const of = link();
  if (!doc || !of) return Promise.reject(new LinkError(T('Это не API-портфель'), 'noapi'));
  const key = keyFor(of);
  if (!key) {
    of.err = 'nokey';
    return Promise.reject(noKey());
  }
  const whole = history || isReadWhole(of);
  halted = null;
  if (of.err === 'stopped') {
    // An app that is closed meanwhile goes on by itself.
    Object.assign(of, { err: '', errAt: 0 });
    app.save();
  }
  const watch = new CancellableReading();
  const own = openId();
  // A copy from another device may have taken the diary's place meanwhile: it hasn't got what was read.
  const isAnew = (): boolean => openId() === own && link() !== null && halted === null;
  const done = run(doc, of, key.id, whole, watch).then((result) =>
    result.skipped && isAnew() ? sync({ history }) : result,
  );
  running = { done, of, history: whole, watch };
  emit('api:start', { history: whole });
  return done;
}

/** A sync of the open portfolio that begins now, or after the one that runs: that may be another portfolio's, or older news. */
export async function syncAfresh(options?: { history?: boolean }): Promise<SyncResult> {
  const of = link();
  for (let other = running; other; other = running) await other.done.catch(() => {});
  return link() === of ? sync(options) : SKIPPED;
}
