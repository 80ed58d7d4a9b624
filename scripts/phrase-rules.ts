/** What counts as a phrase of the interface, and how its English text is written. */
import { parseSync } from 'vite';

export interface Found {
  line: number;
  text: string;
}

interface Node {
  type: string;
  start: number;
  end: number;
  [key: string]: unknown;
}

const RUSSIAN = /[\u0400-\u04ff]/;
const AS_WRITTEN = /^[\s*]*As written\b/m;

function isNode(value: unknown): value is Node {
  return typeof value === 'object' && value !== null && typeof (value as Node).type === 'string';
}

function children(node: Node): Node[] {
  return Object.values(node).flat().filter(isNode);
}

interface Place {
  node: Node;
  parent: Node | null;
  /** Inside something that a comment excludes. */
  asWritten: boolean;
}

/** Every node of a source file. */
function places(code: string): Place[] {
  const { program, comments, errors } = parseSync('source.ts', code);
  if (errors[0]) throw new Error(errors[0].message);
  const marks = comments.filter((comment) => AS_WRITTEN.test(comment.value)).map((comment) => comment.end);
  const isMarked = (node: Node): boolean =>
    marks.some((end) => end <= node.start && !code.slice(end, node.start).trim());
  const list: Place[] = [];
  const walk = (node: Node, parent: Place | null): void => {
    const asWritten = parent !== null && (parent.asWritten || isMarked(node));
    const place = { node, parent: parent?.node ?? null, asWritten };
    list.push(place);
    for (const child of children(node)) walk(child, place);
  };
  walk(program as unknown as Node, null);
  return list;
}

function lineOf(code: string, node: Node): number {
  return code.slice(0, node.start).split('\n').length;
}

function textOf(node: Node): string | null {
  if (node.type === 'Literal') return typeof node['value'] === 'string' ? node['value'] : null;
  if (node.type === 'Identifier') return String(node['name']);
  return node.type === 'TemplateElement' ? (node['value'] as { cooked: string }).cooked : null;
}

/** Every text with Russian letters: those that `T` can look up, and those that it can't reach. */
export function phrasesOf(code: string): { phrases: Found[]; unreachable: Found[] } {
  const found = { phrases: [] as Found[], unreachable: [] as Found[] };
  const inMarkup = new Set<unknown>();
  for (const { node, parent, asWritten } of places(code)) {
    if (asWritten) continue;
    if (node.type === 'TaggedTemplateExpression') inMarkup.add(node['quasi']);
    const text = textOf(node);
    if (text === null || !RUSSIAN.test(text)) continue;
    const piece = node.type === 'TemplateElement' && parent !== null && children(parent).length > 1;
    const list = piece || inMarkup.has(parent) ? found.unreachable : found.phrases;
    list.push({ line: lineOf(code, node), text });
  }
  return found;
}

export interface Entry extends Found {
  english: string;
  asWritten: boolean;
}

/** The entries of a dictionary's file: the record that it exports. */
export function entriesOf(code: string): Entry[] {
  return places(code).flatMap(({ node, asWritten }) => {
    const { key, value } = node;
    if (node.type !== 'Property' || !isNode(key) || !isNode(value)) return [];
    return { line: lineOf(code, node), text: textOf(key) ?? '', english: textOf(value) ?? '', asWritten };
  });
}

const placeholders = (text: string): string => (text.match(/\{[^}]*\}?|\}/g) ?? []).join(' ');
const ABBREVIATION = /(?:^|[\s(])[\p{L}.]{1,5}\.$/u;

/** A phrase may end in a shortened word, whose full stop is its own. */
function endMark(text: string): string {
  const trimmed = text.trim();
  const short = trimmed.length < 30 && !/[.!?]\s/.test(trimmed) && ABBREVIATION.test(trimmed);
  return short ? '' : (/[.?!:…)]$/.exec(trimmed)?.[0] ?? '');
}

function firstCase(text: string): 'capital' | 'small' | null {
  const first = text.trim().charAt(0);
  if (first.toLowerCase() === first.toUpperCase()) return null;
  return first === first.toUpperCase() ? 'capital' : 'small';
}

/** A moved name keeps its capital: «только для OKX» → "OKX only". */
function beginsWithName(phrase: string, english: string): boolean {
  const word = /^[\p{L}\d]+/u.exec(english.trim())?.[0] ?? '';
  return word === word.toUpperCase() || phrase.includes(word);
}

/** What is wrong with an English text. */
export function faultsOf(phrase: string, english: string): string[] {
  const cases = [firstCase(phrase), firstCase(english)];
  const outsideQuotes = english.replace(/«[^»]*»/g, '');
  const faults: [boolean, string][] = [
    [english === '', 'is empty'],
    [placeholders(phrase) !== placeholders(english), `must keep the placeholders ${placeholders(phrase) || '(none)'}`],
    [/<[a-z/!]|&#?\w+;/i.test(english), 'holds markup'],
    [/[^\S ]/.test(english), 'holds a space other than the ordinary one'],
    [
      /^\s/.test(phrase) !== /^\s/.test(english) || /\s$/.test(phrase) !== /\s$/.test(english),
      'must keep the space at its end',
    ],
    [english.includes('...'), 'writes "…" as three dots'],
    [english.includes('"'), 'has straight quotes; use “”'],
    [/«[^»\u0400-\u04ff]*»/.test(english), 'has «» quotes; use “”'],
    [RUSSIAN.test(outsideQuotes), 'is partly Russian'],
    [/[\d}]\s?\$/.test(english), 'must have "$" before the number'],
    [
      cases[0] !== null && cases[1] !== null && cases[0] !== cases[1] && !beginsWithName(phrase, english),
      `must begin with a ${cases[0]} letter`,
    ],
    [
      endMark(phrase) !== endMark(english) && !(phrase.endsWith('.') && english.endsWith('.')),
      endMark(phrase) ? `must end with "${endMark(phrase)}"` : 'ends with a mark that the phrase lacks',
    ],
  ];
  return faults.filter(([fault]) => fault).map(([, message]) => message);
}
