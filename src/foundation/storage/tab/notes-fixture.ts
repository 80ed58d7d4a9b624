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

/**
 * Returns whether a field of a test diary belongs to one portfolio, to the whole app, or to data that changes all the
 * time (`now`).
 */
export const ownerOf = (field: string): DataOwner => OWNERS[field] ?? 'portfolio';

/**
 * Creates the write-ahead log of a tab that has just started. `texts` contains the stored files by name; tabs that
 * share the map see each other's files.
 */
export function createTestNotes(
  texts: Map<string, string>,
  diary: Pick<DiaryPort, 'ownerOf' | 'filed'>,
): WriteAheadLog {
  return new WriteAheadLog({ files: filesIn(texts), diary: () => diary, hasLocks: () => true });
}
