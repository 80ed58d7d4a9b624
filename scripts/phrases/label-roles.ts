/**
 * Finds out what a short label is on the screen, such as a button or a title, from the code before it. Translators need
 * this for texts like "Open".
 */

/** Patterns for the code directly before a phrase, each with what the phrase is on the screen. */
const CALLS: readonly (readonly [RegExp, string])[] = [
  [/(?:toast|afterDataChange|saveDiary|refus|reject)\w*\($/i, 'message'],
  [/placeholder(?:="\$\{|: )$/, 'hint in a field'],
  [/(?:aria-label|title|data-tip)="\$\{$/, 'tooltip'],
  [/\b(?:title|heading): $/, 'title'],
  [/\b(?:ok|okText|cancel|action|button|submit): $/, 'button'],
  [/\b(?:head|header): $/, 'column head'],
  [/(?:button|btn|action)\w*\([^()]*$/i, 'button'],
  [/(?:field|input)\w*\([^()]*$/i, 'name of a field'],
  [/(?:column|col)\w*\([^()]*$/i, 'column head'],
];

const ELEMENTS: Readonly<Record<string, string>> = {
  button: 'button',
  a: 'link',
  th: 'column head',
  label: 'name of a field',
  option: 'choice',
  h1: 'title',
  h2: 'title',
  h3: 'title',
  h4: 'title',
};
const TAG = new RegExp(`<(/?)(${Object.keys(ELEMENTS).join('|')})\\b`, 'g');

export function findLabelRole(codeBefore: string): string | undefined {
  const before = codeBefore.slice(-400).replace(/\bT\(\s*$/, '');
  const called = CALLS.find(([call]) => call.test(before));
  if (called) return called[1];
  const [, closed, element = ''] = [...before.matchAll(TAG)].at(-1) ?? [];
  return closed ? undefined : ELEMENTS[element];
}
