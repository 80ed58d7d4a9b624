/**
 * Renders the Markdown inside a line: code, bold, italic, links and pictures. First all of them are found as ranges in
 * the source, then the line is rendered.
 */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { shortenUrl, resolvePictureUrl } from './urls';
import { findMarkdownLinks } from './markdown-links';

interface Span {
  from: number;
  to: number;
  /**
   * The part of the line that is rendered inside this span, such as the text of a link. It may contain other spans.
   * Missing for pictures and bare addresses.
   */
  contentRange?: readonly [from: number, to: number];
  write(content: MarkupPart): MarkupPart;
}

const ANY_MARK = /[[`*_]|http/;
const WEB_URL = /^https?:\/\/./;
const BARE_URL = /(?<![^\s(])https?:\/\/[^\s<)"]*[^\s<).,;:!?»"]/g;

const renderCode = (content: MarkupPart): Markup => html`<code>${content}</code>`;
const renderBold = (content: MarkupPart): Markup => html`<b>${content}</b>`;
const renderItalic = (content: MarkupPart): Markup => html`<i>${content}</i>`;

/** The marks that enclose a text. A line is searched for them in this order, so "**" is found before "*". */
const PAIRED_MARKS = [
  { sign: '`', pattern: /`[^`]+`/g, write: renderCode },
  { sign: '**', pattern: /\*\*[^*]+\*\*/g, write: renderBold },
  { sign: '__', pattern: /__[^_]+__/g, write: renderBold },
  { sign: '*', pattern: /(?<![*\w])\*[^*\s][^*]*\*(?!\w)/g, write: renderItalic },
  { sign: '_', pattern: /(?<!\w)_[^_\s][^_]*_(?!\w)/g, write: renderItalic },
];

export function renderPicture(url: string, alt: string): Markup {
  return html`<img class="lib-img" src="${url}" alt="${alt}" loading="lazy">`;
}

function renderLink(url: string, content: MarkupPart): Markup {
  return html`<a class="lib-a" href="#" data-liburl="${url}">${content}</a>`;
}

/**
 * Replaces ranges that are already recognized with "<", so that later searches skip them. "<" is neither a letter, a
 * space nor a Markdown character, and it ends a bare address. The result is only searched, never rendered.
 */
function maskSpans(line: string, taken: readonly { from: number; to: number }[]): string {
  let masked = '';
  for (const { from, to } of taken) masked += line.slice(masked.length, from) + '<'.repeat(to - from);
  return masked + line.slice(masked.length);
}

function findPictures(line: string): Span[] {
  return findMarkdownLinks(line, '![', () => true).map(({ from, middle, to }) => {
    const source = resolvePictureUrl(line.slice(middle + 2, to - 1));
    return { from, to, write: () => source && renderPicture(source, line.slice(from + 2, middle)) };
  });
}

function findLinks(line: string, masked: string): Span[] {
  const found = findMarkdownLinks(
    masked,
    '[',
    ({ from, middle, to }) => middle > from + 1 && WEB_URL.test(masked.slice(middle + 2, to - 1)),
  );
  return found.map(({ from, middle, to }) => ({
    from,
    to,
    contentRange: [from + 1, middle],
    write: (content) => renderLink(line.slice(middle + 2, to - 1), content),
  }));
}

function findBareUrls(masked: string): Span[] {
  return Array.from(masked.matchAll(BARE_URL), ({ 0: url, index: from }) => ({
    from,
    to: from + url.length,
    write: () => renderLink(url, shortenUrl(url)),
  }));
}

function findSpans(line: string): Span[] {
  const spans: Span[] = [];
  let masked = line;
  const addSpans = (found: readonly Span[]): void => {
    for (const span of found) spans.push(span);
    masked = maskSpans(masked, found);
  };
  if (line.includes('![')) addSpans(findPictures(line));
  if (line.includes('](http')) addSpans(findLinks(line, masked));
  if (masked.includes('http')) addSpans(findBareUrls(masked));
  for (const { sign, pattern, write } of PAIRED_MARKS) {
    if (!masked.includes(sign)) continue;
    const cover = '<'.repeat(sign.length);
    masked = masked.replace(pattern, (pair, from: number) => {
      const to = from + pair.length;
      spans.push({ from, to, contentRange: [from + sign.length, to - sign.length], write });
      return cover + pair.slice(sign.length, -sign.length) + cover;
    });
  }
  return spans.toSorted((a, b) => a.from - b.from);
}

/** Renders the Markdown inside one line. Headings, lists and other blocks are rendered by `render-markdown.ts`. */
export function renderInlineMarkdown(line: string): Markup {
  if (!ANY_MARK.test(line)) return html`${line}`;
  const spans = findSpans(line);
  let next = 0;

  function renderRange(from: number, to: number): MarkupPart[] {
    const parts: MarkupPart[] = [];
    let at = from;
    for (let span = spans[next]; span && span.from < to; span = spans[next]) {
      next++;
      // If two spans overlap, the later one is rendered as plain text.
      if (span.from < at || span.to > to) continue;
      parts.push(line.slice(at, span.from), span.write(span.contentRange && renderRange(...span.contentRange)));
      at = span.to;
    }
    parts.push(line.slice(at, to));
    return parts;
  }

  return html`${renderRange(0, line.length)}`;
}
