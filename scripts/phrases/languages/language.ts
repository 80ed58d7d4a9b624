export type RuleName =
  | 'placeholders'
  | 'signs'
  | 'spaces'
  | 'verse'
  | 'endMark'
  | 'capital'
  | 'alphabet'
  | 'typography'
  | 'translated'
  | 'button'
  | 'length'
  | 'twin';

/** How a language is written in this app. */
export interface Language {
  /** One letter of its alphabet. Plain Latin letters stand in every language. */
  letter: RegExp;
  quotes: string;
  apostrophes?: string;
  /** Where the first letter doesn't simply follow the English one. */
  capitals?: 'none' | 'nouns';
  noBreakSpaces?: true;
  /** Signs that it sets by its own habit, not as the English has them. */
  ownSigns?: string;
  /** The app writes "$5" in it, as in English; in every other language it writes "5 $". */
  dollarFirst?: true;
  /** What stands for the end mark of an English text, where that is not the same mark. */
  ends?: Readonly<Record<string, RegExp>>;
  /** A quoted name takes its ending inside the quotation marks. */
  inflectsNames?: true;
  /** What isn't written here, each with what to tell the translator; with a third, only where the English has that. */
  never?: readonly (readonly [pattern: RegExp, message: string, english?: RegExp])[];
  /** English text → its translation. These are settled: the other texts take their words from them. */
  glossary: Readonly<Record<string, string>>;
  /** English texts whose translation is right although it breaks a rule. */
  exceptions?: Partial<Record<RuleName, readonly string[]>>;
}
