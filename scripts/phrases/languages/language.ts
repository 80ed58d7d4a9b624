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
  /** Matches one letter of the alphabet. Plain Latin letters are allowed in every language. */
  letter: RegExp;
  quotes: string;
  apostrophes?: string;
  /** Where capital letters don't follow the English text: the script has none, or nouns begin with one. */
  capitals?: 'none' | 'nouns';
  noBreakSpaces?: true;
  /** Signs that the language places by its own rules instead of where the English text has them. */
  ownSigns?: string;
  /** Amounts are written as "$5", as in English. All other languages write "5 $". */
  dollarFirst?: true;
  /** The end marks that replace the English ones. */
  ends?: Readonly<Record<string, RegExp>>;
  /** Names in quotation marks may take endings. */
  inflectsNames?: true;
  /**
   * Forbidden spellings, each with a message for the translator. The third part limits a rule to certain English texts.
   */
  never?: readonly (readonly [pattern: RegExp, message: string, english?: RegExp])[];
  /** Fixed translations by their English text. All other texts use the same terms. */
  glossary: Readonly<Record<string, string>>;
  /** English texts whose translation may break a rule. */
  exceptions?: Partial<Record<RuleName, readonly string[]>>;
}
