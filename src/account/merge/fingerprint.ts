/** Whether two diaries carry the same data, whichever portfolio is open and whatever the market does at the moment. */
import { ofApp, ofPortfolio, RATES_OF_NOW } from '../../diary/registry/shared-settings';
import type { Settings } from '../../diary/settings';
import { recordOr } from '../../foundation/untrusted';
import { digest } from './canonical';
import { type Copy, entriesOf, type Entry, type Loose, without } from './copy';

/** This device's own, or the rates of the moment. */
const VOLATILE: readonly (keyof Settings)[] = ['server', ...RATES_OF_NOW];
/** They change with every tick or save. */
export const STAMPS = ['live', 'updatedAt', 'lastBackup'];

/** What belongs to this portfolio alone. Of a sum, how its last adding-up went is each device's own. */
export function stripped({ id, db }: Entry): Loose {
  const { members, created } = recordOr(db['sum']);
  return {
    ...without(db, [...STAMPS, 'alerts', 'alertLog']),
    settings: ofPortfolio(recordOr(db['settings'])),
    sum: db['sum'] ? { members, created } : undefined,
    pfId: id,
  };
}

export function byId(copy: Copy): Entry[] {
  return entriesOf(copy).toSorted((a, b) => Number(a.id > b.id) - Number(a.id < b.id));
}

export function fingerprint(copy: Copy): string {
  const { settings, alerts, alertLog } = recordOr(copy.db);
  const shared = without(ofApp(recordOr(settings)), VOLATILE);
  return digest([byId(copy).map(stripped), shared, alerts ?? [], alertLog ?? []]);
}
