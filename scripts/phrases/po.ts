/** Reads and writes the languages' PO files. */
import { po } from 'gettext-parser';

export interface Translation {
  english: string;
  /** The Russian phrase, if this translation is for that phrase only. */
  context?: string | undefined;
  /** The translation, or an empty string if there is none yet. */
  text: string;
  /**
   * Whether the English text has changed since the translation was made. If so, the app shows the English text until a
   * translator has checked the translation.
   */
  fuzzy: boolean;
  /**
   * A hint for the translator: the area of the app and, for a short text, what it is on the screen, such as a button.
   */
  about: string;
  phrases: readonly string[];
  /** The translator's own comment. */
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
  // The library groups entries by context. A group for each entry keeps them in the order of the screens.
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
