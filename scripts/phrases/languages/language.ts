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

/** The spelling rules and the glossary of a language. */
export interface Language {
  /**
   * Matches the letters of the language. The letters from a to z are allowed in every language and needn't be included.
   */
  letter: RegExp;
  quotes: string;
  apostrophes?: string;
  /**
   * How the language uses capital letters, if it differs from English. `none`: its script has no capital letters, so
   * the first letter of a translation isn't checked. `nouns`: every noun begins with one, so a translation may begin
   * with a capital letter where its English text doesn't.
   */
  capitals?: 'none' | 'nouns';
  noBreakSpaces?: true;
  /** Signs that a translation may add or leave out, because the language has its own rules for them. */
  ownSigns?: string;
  /** Amounts are written as "$5", as in English, and not as "5 $". */
  dollarFirst?: true;
  /**
   * Patterns for the end of a translation, by the last punctuation mark of its English text. Without a pattern, the
   * mark must be the same.
   */
  ends?: Readonly<Record<string, RegExp>>;
  /** Whether the names of buttons and pages take grammatical endings within a sentence. */
  inflectsNames?: true;
  /**
   * Forbidden words and spellings, each with a message for the translator. If `english` is given, the rule applies only
   * to English texts that match this pattern.
   */
  never?: readonly (readonly [pattern: RegExp, message: string, english?: RegExp])[];
  /** The required translations of some English texts. All other translations should use the same terms. */
  glossary: Readonly<Record<string, string>>;
  /** For each rule, the English texts whose translation may break it. */
  exceptions?: Partial<Record<RuleName, readonly string[]>>;
}
