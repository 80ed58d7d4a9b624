/** Whether two diaries carry the same data, whichever portfolio is open and whatever the market does at the moment. */
import { fieldsOf, ownSettings, partOfApp, RATES_OF_NOW } from '../../diary/registry/owners';
import type { Settings } from '../../diary/settings';
import type { ApiLink } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { listOr, recordOr } from '../../foundation/untrusted';
import { digest } from './canonical';
import { type Copy, entriesOf, type Entry, type Loose, without } from './copy';

/** This device's own, or the rates of the moment. */
const VOLATILE: readonly (keyof Settings)[] = ['server', ...RATES_OF_NOW];
/** They change with every tick or save. */
export const STAMPS = [...fieldsOf('now'), 'lastBackup'];

/** What each reading of an account notes anew, though nothing has happened there. It goes up with the next change. */
const OF_READING: readonly (keyof ApiLink)[] = ['last', 'lastOk', 'n', 'err', 'errAt', 'marks', 'bal', 'wb'];

/** The others hear once a day that it's still being read. */
function withoutReading(link: unknown): Loose {
  return { ...without(link, OF_READING), read: Math.floor(Number(recordOr(link)['last']) / DAY) };
}

/** What belongs to this portfolio alone. Of a sum, how its last adding-up went is each device's own. */
export function stripped({ id, db }: Entry): Loose {
  const { members, created } = recordOr(db['sum']);
  return {
    ...without(db, [...STAMPS, ...fieldsOf('app')]),
    settings: ownSettings(recordOr(db['settings'])),
    assets: listOr(db['assets']).map((asset) => without(asset, ['apiPx'])),
    api: db['api'] ? withoutReading(db['api']) : undefined,
    sum: db['sum'] ? { members, created } : undefined,
    pfId: id,
  };
}

export function byId(copy: Copy): Entry[] {
  return entriesOf(copy).toSorted((a, b) => Number(a.id > b.id) - Number(a.id < b.id));
}

/** `dataOf`: what counts of a portfolio. */
export function fingerprint(copy: Copy, dataOf = stripped): string {
  const { settings, ...lists } = partOfApp(recordOr(copy.db));
  return digest([
    byId(copy).map(dataOf),
    without(settings, VOLATILE),
    ...Object.values(lists).map((list) => list ?? []),
  ]);
}
