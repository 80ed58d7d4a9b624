/** The pictures of what is still being written. They lie among the big records, as those of a message that waits. */
import { store } from '../../foundation/store';
import { isNumber, isRecord, listOr } from '../../foundation/untrusted';
import type { Picture } from './outbox';

const nameOf = (draft: string): string => `qz-unsent-${draft}`;

function isPicture(one: unknown): one is Picture {
  return isRecord(one) && typeof one['data'] === 'string' && isNumber(one['w']) && isNumber(one['h']);
}

export function keepPictures(draft: string, pictures: readonly Picture[]): void {
  void (pictures.length > 0 ? store.saveBig(nameOf(draft), pictures) : store.clearBig(nameOf(draft)));
}

export async function keptPictures(draft: string): Promise<Picture[]> {
  return listOr(await store.loadBig(nameOf(draft))).filter(isPicture);
}
