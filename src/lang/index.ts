/** Dictionaries: English and Chinese at once, a further language's file (`po/de.po`, `po/uk.po` …) when it is chosen. */
import { i18n } from '../foundation/i18n';
import { loadFontsFor } from '../foundation/text/fonts';
import { waitAtMost } from '../foundation/time/waiting';
import './en';
import chinese from './po/zh.po';

const LETTERS_MS = 1500;

i18n.addHashed('zh', chinese);

const addresses = import.meta.glob<string>(['./po/*.po', '!./po/zh.po'], {
  query: '?table',
  import: 'default',
  eager: true,
});

// Not `import()`: a browser remembers a module that failed to come, and would never ask for it again.
i18n.readFile = async (code) => {
  const address = addresses[`./po/${code}.po`];
  if (!address) return undefined;
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const texts = (await answer.json()) as Record<string, string>;
  await waitAtMost(LETTERS_MS, loadFontsFor(Object.values(texts)));
  return texts;
};
