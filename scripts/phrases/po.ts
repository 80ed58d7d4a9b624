/** A language's file, as PO editors read and write it. */
import { po } from 'gettext-parser';

export interface Translation {
  english: string;
  /** The Russian phrase, where this entry serves that phrase alone. */
  context?: string | undefined;
  /** Empty until somebody has translated it. */
  text: string;
  /** Made for another wording: it waits for a translator, and the English text shows meanwhile. */
  fuzzy: boolean;
  /** What the translator is told: the area, what a label is. */
  about: string;
  phrases: readonly string[];
  /** The translator's own remark. */
  remark?: string | undefined;
}

const RUSSIAN = 'ru: ';

export function parsePo(source: string): Translation[] {
  const contexts = Object.values(po.parse(source, { validation: true }).translations);
  const entries = contexts.flatMap((context) => Object.values(context)).filter(({ msgid }) => msgid !== '');
  return entries.map(({ msgid, msgctxt, msgstr, comments }) => {
    const [about = '', ...phrases] = comments?.extracted?.split('\n') ?? [];
    return {
      english: msgid,
      context: msgctxt,
      text: msgstr[0] ?? '',
      fuzzy: /\bfuzzy\b/.test(comments?.flag ?? ''),
      about,
      phrases: phrases.map((line) => line.slice(RUSSIAN.length)),
      remark: comments?.translator,
    };
  });
}

export function writePo(code: string, translations: readonly Translation[]): string {
  // The library groups entries by their context; a group for each keeps them in the order of the screens.
  const groups = translations.map(({ english, context, text, fuzzy, about, phrases, remark }, place) => {
    const flags = [fuzzy && 'fuzzy', english.includes('{') && 'python-brace-format'];
    const comments = {
      translator: remark,
      extracted: [about, ...phrases.map((phrase) => RUSSIAN + phrase.trim())].join('\n'),
      flag: flags.filter(Boolean).join(', '),
    };
    return [`#${place}`, { entry: { msgid: english, msgctxt: context, msgstr: [text], comments } }];
  });
  const headers = {
    'Project-Id-Version': 'Jovimar',
    Language: code,
    'MIME-Version': '1.0',
    'Content-Type': 'text/plain; charset=UTF-8',
    'Content-Transfer-Encoding': '8bit',
  };
  return po
    .compile({ charset: 'utf-8', headers, translations: Object.fromEntries(groups) }, { foldLength: 0 })
    .toString();
}
