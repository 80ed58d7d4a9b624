/**
 * Stores the pictures of unfinished messages and posts, apart from their texts, because pictures need much more space.
 */
import { store } from '../../foundation/store';
import { isFiniteNumber, isRecord, arrayOrEmpty } from '../../foundation/type-guards';
import type { Picture } from './outbox';

const getRecordName = (draftId: string): string => `qz-unsent-${draftId}`;

function isPicture(one: unknown): one is Picture {
  return isRecord(one) && typeof one['data'] === 'string' && isFiniteNumber(one['w']) && isFiniteNumber(one['h']);
}

export function saveDraftPictures(draftId: string, pictures: readonly Picture[]): void {
  void (pictures.length > 0 ? store.saveBig(getRecordName(draftId), pictures) : store.clearBig(getRecordName(draftId)));
}

export async function loadDraftPictures(draftId: string): Promise<Picture[]> {
  return arrayOrEmpty(await store.loadBig(getRecordName(draftId))).filter(isPicture);
}
