/** Finds the phrases of the interface in TypeScript code. */
import { parseSync } from 'vite';

export interface FoundText {
  line: number;
  /** The index of the text's first character in the file. */
  start: number;
  text: string;
}

interface Node {
  type: string;
  start: number;
  end: number;
  [key: string]: unknown;
}

export const RUSSIAN = /[\u0400-\u04ff]/;
const NOT_TRANSLATED = /^[\s*]*Not translated\b/m;

function isNode(value: unknown): value is Node {
  return typeof value === 'object' && value !== null && typeof (value as Node).type === 'string';
}

function children(node: Node): Node[] {
  return Object.values(node).flat().filter(isNode);
}

interface NodePlace {
  node: Node;
  parent: Node | null;
  /** Whether a comment "Not translated" excludes this piece of code from translation. */
  asWritten: boolean;
}

/** Returns every syntax node of a source file, each with its parent. */
function listNodes(code: string): NodePlace[] {
  const { program, comments, errors } = parseSync('source.ts', code);
  if (errors[0]) throw new Error(errors[0].message);
  const marks = comments.filter((comment) => NOT_TRANSLATED.test(comment.value)).map((comment) => comment.end);
  const isMarked = (node: Node): boolean =>
    marks.some((end) => end <= node.start && !code.slice(end, node.start).trim());
  const list: NodePlace[] = [];
  const walk = (node: Node, parent: NodePlace | null): void => {
    const asWritten = parent !== null && (parent.asWritten || isMarked(node));
    const place = { node, parent: parent?.node ?? null, asWritten };
    list.push(place);
    for (const child of children(node)) walk(child, place);
  };
  walk(program as unknown as Node, null);
  return list;
}

function getLine(code: string, node: Node): number {
  return code.slice(0, node.start).split('\n').length;
}

function getText(node: Node): string | null {
  if (node.type === 'Literal') return typeof node['value'] === 'string' ? node['value'] : null;
  if (node.type === 'Identifier') return String(node['name']);
  return node.type === 'TemplateElement' ? (node['value'] as { cooked: string }).cooked : null;
}

/**
 * Returns the texts with Russian letters, except those marked as "Not translated". `T` can translate those in
 * `phrases`, but not those in `unreachable`, which are parts of templates.
 */
export function findPhrases(code: string): { phrases: FoundText[]; unreachable: FoundText[] } {
  const found = { phrases: [] as FoundText[], unreachable: [] as FoundText[] };
  const inMarkup = new Set<unknown>();
  for (const { node, parent, asWritten } of listNodes(code)) {
    if (asWritten) continue;
    if (node.type === 'TaggedTemplateExpression') inMarkup.add(node['quasi']);
    const text = getText(node);
    if (text === null || !RUSSIAN.test(text)) continue;
    const piece = node.type === 'TemplateElement' && parent !== null && children(parent).length > 1;
    const list = piece || inMarkup.has(parent) ? found.unreachable : found.phrases;
    list.push({ line: getLine(code, node), start: node.start, text });
  }
  return found;
}

export interface DictionaryEntry extends FoundText {
  english: string;
  asWritten: boolean;
}

/**
 * Returns the Russian phrases of an English dictionary file, each with its English text. A phrase that occurs twice is
 * returned twice.
 */
export function readDictionaryEntries(code: string): DictionaryEntry[] {
  return listNodes(code).flatMap(({ node, asWritten }) => {
    const { key, value } = node;
    if (node.type !== 'Property' || !isNode(key) || !isNode(value)) return [];
    return {
      line: getLine(code, node),
      start: node.start,
      text: getText(key) ?? '',
      english: getText(value) ?? '',
      asWritten,
    };
  });
}
