/** How an editor writes what the renderer reads. */
import { T } from '../../foundation/i18n';

interface Mark {
  key: string;
  sign: string;
  /** A phrase. */
  label: string;
  /** What stands in place of the selected text, which may be empty. */
  write(selected: string): string;
}

export const MARKS: readonly Mark[] = [
  { key: 'h', sign: 'H', label: 'Заголовок', write: (text) => `\n## ${text || T('Заголовок')}\n` },
  { key: 'b', sign: 'B', label: 'Жирный', write: (text) => `**${text || T('жирный')}**` },
  { key: 'i', sign: 'I', label: 'Курсив', write: (text) => `*${text || T('курсив')}*` },
  { key: 'ul', sign: '•', label: 'Список', write: (text) => `\n- ${text || T('пункт')}\n` },
  { key: 'q', sign: '❝', label: 'Цитата', write: (text) => `\n> ${text || T('цитата')}\n` },
  { key: 'hr', sign: '—', label: 'Линия', write: () => '\n\n---\n\n' },
];

export interface MarkdownSnippet {
  text: string;
  /** It needs lines of its own. */
  block: boolean;
}

export function createAttachmentSnippet({ url, kind }: { url: string; kind?: string }): MarkdownSnippet {
  return { text: `${kind === 'video' ? '@' : '!'}[](${url})`, block: true };
}

/** A link of the words, or without words a link card. Null for what is no web address. */
export function createLinkSnippet(typedAddress: string, typedWords: string): MarkdownSnippet | null {
  const [, scheme = 'https://', rest = ''] = /^(https?:\/\/)?(.*)$/is.exec(typedAddress.trim()) ?? [];
  if (!/^[^\s/$.?#].\S*$/.test(rest)) return null;
  // These would end the address for the renderer.
  const safe = rest
    .replaceAll('(', '%28')
    .replaceAll(')', '%29')
    .replace(/[<>\s]/g, encodeURIComponent);
  const address = scheme.toLowerCase() + safe;
  const words = typedWords.trim().replace(/[[\]]/g, '');
  return { text: words ? `[${words}](${address})` : address, block: !words };
}

/** The text with a piece in place of the stretch, and the caret after that piece. */
export function insertSnippet(
  source: string,
  from: number,
  to: number,
  piece: MarkdownSnippet,
): { text: string; caret: number } {
  const before = source.slice(0, from);
  const gap = before === '' || before.endsWith('\n') ? '' : '\n\n';
  const head = before + (piece.block ? `${gap}${piece.text}\n\n` : piece.text);
  return { text: head + source.slice(to), caret: head.length };
}
