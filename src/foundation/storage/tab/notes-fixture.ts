import type { DiaryPort, DataOwner } from '../diary-port';
import { WriteAheadLog } from './write-ahead-log';
import type { DiaryFilesPort } from './ports';

function filesIn(texts: Map<string, string>): DiaryFilesPort {
  return {
    read: (name) => texts.get(name) ?? null,
    write: (name, text) => Boolean(texts.set(name, text)),
    delete: (name) => void texts.delete(name),
    names: () => [...texts.keys()],
  };
}

const OWNERS: Record<string, DataOwner> = { alerts: 'app', live: 'now', updatedAt: 'now' };

/** The owner of each field of the diaries in tests. */
export const ownerOf = (field: string): DataOwner => OWNERS[field] ?? 'portfolio';

/** The change notes of a tab that has just started. */
export function createTestNotes(
  texts: Map<string, string>,
  diary: Pick<DiaryPort, 'ownerOf' | 'filed'>,
): WriteAheadLog {
  return new WriteAheadLog({ files: filesIn(texts), diary: () => diary, hasLocks: () => true });
}
