/** Makes a language current. Chinese has its texts at hand, but its letters may have to come first. */
import { i18n } from '../../foundation/i18n';
import { recall, remember } from '../../foundation/storage/local';
import { addChineseFace, fetchLetters } from '../../foundation/text/faces';

const LAST = 'qz-lang';

let chinese: Promise<void> | undefined;

async function fetchChinese(): Promise<void> {
  await addChineseFace();
  if (await fetchLetters(Object.values(i18n.dict['zh'] ?? {}))) i18n.arrived('zh');
}

/** Before the diary is open, the language of the last start is the best guess. */
export function fetchLastLanguage(): Promise<boolean> {
  return i18n.load(recall(LAST) ?? 'ru');
}

export function speak(code: string): void {
  i18n.set(code);
  remember(LAST, i18n.lang);
  if (i18n.lang === 'zh') chinese ??= fetchChinese();
}
