/** Makes a language current. Chinese has its texts at hand, but its letters may have to come first. */
import { i18n } from '../../foundation/i18n';
import { addChineseFace, fetchLetters } from '../../foundation/text/faces';

let chinese: Promise<void> | undefined;

async function fetchChinese(): Promise<void> {
  await addChineseFace();
  if (await fetchLetters(Object.values(i18n.dict['zh'] ?? {}))) i18n.arrived('zh');
}

export function speak(code: string): void {
  i18n.set(code);
  if (i18n.lang === 'zh') chinese ??= fetchChinese();
}
