/** Brings the open portfolio up to its account. One sync runs at a time; whoever asks meanwhile shares it. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { ApiLink, Diary } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { reasonOf } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { type Applied, applySnapshot } from '../history/apply';
import { errorCode, LinkError, noKey } from '../link/errors';
import { positive } from '../link/fields';
import { link, mixed, needsHistory } from '../link/link';
import type { Snapshot } from '../link/types';
import { keyFor } from '../vault/keys';
import { read } from './read';

export interface Synced extends Partial<Applied> {
  /** Another portfolio is open by now, or this one is no longer linked: nothing was written. */
  skipped?: true;
  /** The device couldn't write the diary, and has said so. */
  unsaved?: true;
}

const SKIPPED: Synced = { added: 0, updated: 0, skipped: true };

let running: { done: Promise<Synced>; history: boolean } | null = null;

export const busy = (): boolean => running !== null;
export const busyHistory = (): boolean => running?.history === true;

/** Into the open portfolio. */
export function apply(into: ApiLink, snapshot: Snapshot): Applied {
  const doc = engine.get();
  if (!doc) throw new Error('No diary is open');
  const applied = applySnapshot(doc, into, snapshot, (id) => app.prices[id]?.p);
  engine.replay();
  return applied;
}

async function run(doc: Diary, of: ApiLink, keyId: string, whole: boolean): Promise<Synced> {
  const at = Date.now();
  const { pfId } = doc;
  const { hint } = of;
  const isStillOpen = (): boolean => engine.get() === doc && doc.pfId === pfId && link(doc) === of && of.hint === hint;
  let applied: Applied;
  try {
    const snapshot = await read(of, keyId, at, whole).finally(() => (running = null));
    if (!isStillOpen()) return SKIPPED;
    applied = apply(of, snapshot);
    snapshot.commit?.(of);
  } catch (error) {
    if (isStillOpen()) {
      Object.assign(of, { err: errorCode(error) === 'nokey' ? 'nokey' : reasonOf(error), errAt: Date.now() });
      app.save();
    }
    emit('api:error', error);
    throw error;
  }
  Object.assign(of, { lastOk: at, err: '', n: positive(of.n) + 1 });
  const result: Synced = (await app.afterDataChange()) ? applied : { ...applied, unsaved: true };
  emit('api:synced', result);
  return result;
}

export function sync({ history = false }: { history?: boolean } = {}): Promise<Synced> {
  if (running) return running.done;
  const doc = engine.get();
  const of = link();
  if (!doc || !of) return Promise.reject(new LinkError(T('Это не API-портфель'), 'noapi'));
  const key = keyFor(of);
  if (!key) {
    of.err = 'nokey';
    return Promise.reject(noKey());
  }
  const whole = history || needsHistory(of) || mixed(doc, of);
  const done = run(doc, of, key.id, whole);
  running = { done, history: whole };
  emit('api:start', { history: whole });
  return done;
}

/** A sync of the open portfolio that begins now, or after the one that runs: that may be another portfolio's, or older news. */
export async function syncAfresh(options?: { history?: boolean }): Promise<Synced> {
  const of = link();
  for (let other = running; other; other = running) await other.done.catch(() => {});
  return link() === of ? sync(options) : SKIPPED;
}
