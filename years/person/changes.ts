/** Entries that are corrected or deleted afterwards. */
import type { Device } from '../device/device';
import type { Entry } from '../truth/ledger';
import type { Act } from './life';
import type { Portfolio } from './portfolios';
import { wordsOf } from './words';

function timesAsMuch({ day, moves, money, unpriced }: Entry, share: number): Entry {
  const times = (units: Entry['moves']) =>
    Object.fromEntries(Object.entries(units).map(([id, moved]) => [id, moved * share]));
  return { day, moves: times(moves), money: money * share, ...(unpriced && { unpriced: times(unpriced) }) };
}

export function correct({ which, size }: Act, { app }: Device, { truth, done }: Portfolio): string {
  const one = done[Math.floor(which * done.length)];
  const before = one && truth.entries.get(one.id);
  if (!one || !before || !app.shows(one.id)) return 'has nothing to correct';
  const share = 0.5 + size;
  const typed = {
    ...one.typed,
    qty: (one.typed.qty ?? 0) * share,
    toQty: one.typed.toQty && one.typed.toQty * share,
  };
  if (!truth.takes(one.id, timesAsMuch(before, share))) return 'has no other way to correct it';
  const { qty, toQty } = typed;
  const stored = app.change(one.id, toQty ? { qty, toQty } : { qty });
  one.typed = typed;
  if (typeof stored !== 'string') return `corrects it to ${wordsOf(typed)}`;
  truth.entries.set(one.id, before);
  return `is refused "${stored}": ${wordsOf(typed)}`;
}

export function remove({ which }: Act, { app }: Device, { truth, done }: Portfolio): string {
  const place = Math.floor(which * done.length);
  const one = done[place];
  if (!one || !app.shows(one.id) || !truth.takes(one.id, null)) return 'has nothing to delete';
  done.splice(place, 1);
  app.remove(one.id);
  return `deletes ${wordsOf(one.typed)}`;
}
