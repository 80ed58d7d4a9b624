/**
 * The time to compute the fingerprint of a ten-year diary and to merge two changed copies of it, compared with writing
 * the diary as JSON.
 */
import type { BackupData } from '../../src/account/merge/backup-data';
import { hashBackup } from '../../src/account/merge/fingerprint';
import { mergeBackups } from '../../src/account/merge/merge';
import { createLongHistory } from '../long-history';
import { getLastMedian, measure } from '../measure';

const db = createLongHistory();
const twice = [...db.ops, ...db.ops.map((op) => ({ ...op, id: `${op.id}-again` }))];
const file = JSON.stringify({ db: { ...db, ops: twice } });

/**
 * Returns a copy of the diary in which one operation was deleted, one edited and one added. Each `side` changes
 * different operations.
 */
function createChangedCopy(side: number): BackupData {
  const copy = JSON.parse(file) as BackupData;
  const { ops } = copy.db;
  const [deleted, edited] = ops.splice(side * 1000, 2);
  if (deleted && edited) ops.push({ ...edited, note: 'edited' }, { ...deleted, id: `added-${side}` });
  return copy;
}

const [base, local, remote] = [JSON.parse(file) as BackupData, createChangedCopy(1), createChangedCopy(2)];

await measure(`a diary of ${base.db.ops.length} operations as JSON`, () => JSON.stringify(local));
const asJson = getLastMedian();
await measure('its fingerprint', () => hashBackup(local), { limitHere: 6 * asJson });
await measure('a merge of two changed copies of it', () => mergeBackups(base, local, remote), {
  limitHere: 8 * asJson,
});
