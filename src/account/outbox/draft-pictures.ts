/** Stores the pictures of unfinished messages and posts as big records. */
import { store } from '../../foundation/store';
import { isNumber, isRecord, arrayOrEmpty } from '../../foundation/type-guards';
import type { Picture } from './outbox';

const nameOf = (draft: string): string => `qz-unsent-${draft}`;

function isPicture(one: unknown): one is Picture {
  return isRecord(one) && typeof one['data'] === 'string' && isNumber(one['w']) && isNumber(one['h']);
}

export function saveDraftPictures(draft: string, pictures: readonly Picture[]): void {
  void (pictures.length > 0 ? store.saveBig(nameOf(draft), pictures) : store.clearBig(nameOf(draft)));
}

export async function loadDraftPictures(draft: string): Promise<Picture[]> {
  return arrayOrEmpty(await store.loadBig(nameOf(draft))).filter(isPicture);
}
