/** Puts together what this device and the account changed since the copy that both last agreed on. */
import { FIRST_PORTFOLIO } from '../../diary/registry/registry';
import { ownSettings, partOfApp } from '../../diary/registry/owners';
import { isRecord, recordOr } from '../../foundation/untrusted';
import { type BackupObject, type Copy, entriesOf, type Entry, type Loose, without } from './copy';
import { mergeDocuments } from './document';
import { type ListRule, mergeLists } from './rules';
import { isAsLeft, lastByHand } from './user-data';

type Side = Partial<Copy> | null | undefined;

const PORTFOLIOS: ListRule<Entry> = {
  keyOf: ({ id }) => id,
  both: (base, local, remote): Entry => ({
    id: local.id,
    name: local.name ?? remote.name,
    db: mergeDocuments(base?.db, local.db, remote.db),
  }),
  untouched: isAsLeft,
};

/** The app's settings and the alerts travel with whichever portfolio is open. */
const sharedPart = (side: Side): Loose => partOfApp(recordOr(side?.db));

function withShared(db: Loose, shared: Loose): Loose {
  const settings = { ...ownSettings(recordOr(db['settings'])), ...recordOr(shared['settings']) };
  return { ...db, ...shared, ...(shared['settings'] !== undefined && { settings }) };
}

/** The result shares records with the three that it is made of. */
export function merge(base: Side, local: Side, remote: Side): BackupObject {
  const mine = entriesOf(local);
  // Each side may have deleted what the other kept; a diary without any portfolio can't be opened.
  const [open = mine[0], ...others] = mergeLists(entriesOf(base), mine, entriesOf(remote), PORTFOLIOS);
  const db = withShared(open?.db ?? {}, mergeDocuments(sharedPart(base), sharedPart(local), sharedPart(remote)));
  if (open && open.id !== (db['pfId'] ?? FIRST_PORTFOLIO)) db['pfId'] = open.id;
  return {
    ...without(local, ['portfolios']),
    exportedAt: new Date().toISOString(),
    db,
    ...(others.length > 0 && { portfolios: others }),
  } as unknown as BackupObject;
}

/**
 * The copy, and of one without a diary what else a person made there: alerts, favourites, and a demo account for who has none.
 * What the exchangers said is true for every diary.
 */
export function joinedBy(copy: Copy, bare: Copy): Copy {
  const [own, { settings, ...lists }] = [sharedPart(copy), sharedPart(bare)];
  const { watchlist, paper, heard } = recordOr(settings);
  const isTraded = lastByHand(recordOr(own['settings'])['paper']) > 0;
  const more = { ...lists, settings: { watchlist, ...(isRecord(heard) && { heard }), ...(!isTraded && { paper }) } };
  return { ...copy, db: withShared(copy.db as unknown as Loose, mergeDocuments(null, own, more)) } as unknown as Copy;
}

/** What a person makes beside a diary: alerts, favourites and a demo account. */
export function besideDiary(side: Side): Loose {
  const { settings, ...lists } = sharedPart(side);
  const { watchlist, paper } = recordOr(settings);
  return { ...lists, settings: { watchlist, paper } };
}

/** Of that, what was made or changed after somebody had left it so. */
export function madeSince(left: Loose, now: Side): Loose {
  return mergeDocuments(left, besideDiary(now), { alerts: [], alertLog: [], settings: {} });
}

/** Every portfolio gets exactly the open one's shared part, so no setting that was removed comes back with an old file. */
export function sharedByAll(copy: Copy): Copy {
  const shared = sharedPart(copy);
  const [, ...others] = entriesOf(copy);
  return {
    ...copy,
    portfolios: others.map((one) => ({ ...one, db: withShared(one.db, shared) })),
  } as unknown as Copy;
}
