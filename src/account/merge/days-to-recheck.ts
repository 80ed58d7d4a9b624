/**
 * Earlier versions close days worse, and may join such a day with one that was closed well. A copy says whether its writer
 * knows better: else what it tells otherwise than this device is looked through once more (`rules` of a day).
 */
import { isRecord, listOr } from '../../foundation/untrusted';
import { same } from './canonical';
import { type Copy, entriesOf, type Entry, type Loose } from './copy';

const daysOf = ({ days }: Loose): Loose[] => listOr(days).filter(isRecord);

function doubted({ db }: Entry, here: Loose | undefined): Loose {
  const known = new Map(daysOf(here ?? {}).map((day) => [day['d'], day]));
  const isNew = (day: Loose): boolean => 'rules' in day && !same(day, known.get(day['d']));
  if (!daysOf(db).some(isNew)) return db;
  const days = daysOf(db).map((day) => {
    const { rules: _, ...unproven } = day;
    return isNew(day) ? unproven : day;
  });
  return { ...db, days };
}

/** The copy itself stays as it is. */
export function withDaysToRecheck(copy: Copy & { closes?: unknown }, here: () => Copy): Copy {
  if (copy.closes) return copy;
  const own = new Map(entriesOf(here()).map(({ id, db }) => [id, db]));
  const entries = entriesOf(copy);
  const [db, ...others] = entries.map((one) => doubted(one, own.get(one.id)));
  if ([db, ...others].every((one, place) => one === entries[place]?.db)) return copy;
  const portfolios = others.map((one, place) => ({ ...entries[place + 1], db: one }));
  return { ...copy, db, ...(portfolios.length > 0 && { portfolios }) } as unknown as Copy;
}
