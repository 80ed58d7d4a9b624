/** The Markdown that the buttons of the article editor insert. */
import { T } from '../../foundation/i18n';

interface Mark {
  key: string;
  sign: string;
  /** The button's label, as a Russian phrase for `T`. */
  label: string;
  /** Returns the Markdown that replaces the selected text, which may be empty. */
  write(selected: string): string;
}

/** The buttons that format the selected text, and one that inserts a horizontal line in its place. */
export const MARKDOWN_BUTTONS: readonly Mark[] = [
  { key: 'h', sign: 'H', label: 'Заголовок', write: (text) => `\n## ${text || T('Заголовок')}\n` },
  { key: 'b', sign: 'B', label: 'Жирный', write: (text) => `**${text || T('жирный')}**` },
  { key: 'i', sign: 'I', label: 'Курсив', write: (text) => `*${text || T('курсив')}*` },
  { key: 'ul', sign: '•', label: 'Список', write: (text) => `\n- ${text || T('пункт')}\n` },
  { key: 'q', sign: '❝', label: 'Цитата', write: (text) => `\n> ${text || T('цитата')}\n` },
  { key: 'hr', sign: '—', label: 'Линия', write: () => '\n\n---\n\n' },
];

export interface MarkdownSnippet {
  text: string;
  /** Whether the snippet needs lines of its own. */
  block: boolean;
}

export function createAttachmentSnippet({ url, kind }: { url: string; kind?: string }): MarkdownSnippet {
  return { text: `${kind === 'video' ? '@' : '!'}[](${url})`, block: true };
}

/** A link with the given text, or a link card if the text is empty. Null if the address isn't a web address. */
export function createLinkSnippet(typedUrl: string, typedText: string): MarkdownSnippet | null {
  const [, scheme = 'https://', rest = ''] = /^(https?:\/\/)?(.*)$/is.exec(typedUrl.trim()) ?? [];
  if (!/^[^\s/$.?#].\S*$/.test(rest)) return null;
  // These characters would end the address in Markdown.
  const safe = rest
    .replaceAll('(', '%28')
    .replaceAll(')', '%29')
    .replace(/[<>\s]/g, encodeURIComponent);
  const address = scheme.toLowerCase() + safe;
  const words = typedText.trim().replace(/[[\]]/g, '');
  return { text: words ? `[${words}](${address})` : address, block: !words };
}

/**
 * Replaces the selected part of the text with the snippet. Returns the whole new text and the position after the
 * snippet.
 */
export function insertSnippet(
  source: string,
  selectionStart: number,
  selectionEnd: number,
  snippet: MarkdownSnippet,
): { text: string; caret: number } {
  const before = source.slice(0, selectionStart);
  const gap = before === '' || before.endsWith('\n') ? '' : '\n\n';
  const head = before + (snippet.block ? `${gap}${snippet.text}\n\n` : snippet.text);
  return { text: head + source.slice(selectionEnd), caret: head.length };
}
