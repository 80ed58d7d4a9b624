/**
 * Loads the dictionaries. English and Chinese are part of the app; the file of any other language (`po/de.po`,
 * `po/uk.po` …) is loaded when the language is chosen.
 */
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

// Not loaded by `import()`: a browser remembers that a module failed to load, and never requests it again.
i18n.readFile = async (code) => {
  const address = addresses[`./po/${code}.po`];
  if (!address) return undefined;
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const texts = (await answer.json()) as Record<string, string>;
  await waitAtMost(LETTERS_MS, loadFontsFor(Object.values(texts)));
  return texts;
};
