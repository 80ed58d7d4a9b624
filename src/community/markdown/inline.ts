/**
 * Renders the Markdown inside a line: code, bold, italic, links and pictures. First all of them are found as ranges in
 * the source, then the line is rendered.
 */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { host, pic } from './addresses';
import { findBrackets } from './brackets';

interface Span {
  from: number;
  to: number;
  /** The range of the source that is rendered as the content. It may contain other spans. */
  inner?: readonly [from: number, to: number];
  write(content: MarkupPart): MarkupPart;
}

const ANY_MARK = /[[`*_]|http/;
const WEB = /^https?:\/\/./;
const BARE_ADDRESS = /(?<![^\s(])https?:\/\/[^\s<)"]*[^\s<).,;:!?»"]/g;

const code = (content: MarkupPart): Markup => html`<code>${content}</code>`;
const bold = (content: MarkupPart): Markup => html`<b>${content}</b>`;
const italic = (content: MarkupPart): Markup => html`<i>${content}</i>`;

/** In the order in which the line is searched for them. */
const PAIRS = [
  { sign: '`', pattern: /`[^`]+`/g, write: code },
  { sign: '**', pattern: /\*\*[^*]+\*\*/g, write: bold },
  { sign: '__', pattern: /__[^_]+__/g, write: bold },
  { sign: '*', pattern: /(?<![*\w])\*[^*\s][^*]*\*(?!\w)/g, write: italic },
  { sign: '_', pattern: /(?<!\w)_[^_\s][^_]*_(?!\w)/g, write: italic },
];

export function picture(source: string, alt: string): Markup {
  return html`<img class="lib-img" src="${source}" alt="${alt}" loading="lazy">`;
}

function link(url: string, content: MarkupPart): Markup {
  return html`<a class="lib-a" href="#" data-liburl="${url}">${content}</a>`;
}

/**
 * Replaces ranges that are already recognized with "<", so that later searches skip them. "<" is neither a letter, a
 * space nor a Markdown character, and it ends a bare address. The result is only searched, never rendered.
 */
function covered(line: string, taken: readonly { from: number; to: number }[]): string {
  let masked = '';
  for (const { from, to } of taken) masked += line.slice(masked.length, from) + '<'.repeat(to - from);
  return masked + line.slice(masked.length);
}

function pictures(line: string): Span[] {
  return findBrackets(line, '![', () => true).map(({ from, middle, to }) => {
    const source = pic(line.slice(middle + 2, to - 1));
    return { from, to, write: () => source && picture(source, line.slice(from + 2, middle)) };
  });
}

function links(line: string, masked: string): Span[] {
  const found = findBrackets(
    masked,
    '[',
    ({ from, middle, to }) => middle > from + 1 && WEB.test(masked.slice(middle + 2, to - 1)),
  );
  return found.map(({ from, middle, to }) => ({
    from,
    to,
    inner: [from + 1, middle],
    write: (content) => link(line.slice(middle + 2, to - 1), content),
  }));
}

function bareAddresses(masked: string): Span[] {
  return Array.from(masked.matchAll(BARE_ADDRESS), ({ 0: url, index: from }) => ({
    from,
    to: from + url.length,
    write: () => link(url, host(url)),
  }));
}

function spansOf(line: string): Span[] {
  const spans: Span[] = [];
  let masked = line;
  const addSpans = (found: readonly Span[]): void => {
    for (const span of found) spans.push(span);
    masked = covered(masked, found);
  };
  if (line.includes('![')) addSpans(pictures(line));
  if (line.includes('](http')) addSpans(links(line, masked));
  if (masked.includes('http')) addSpans(bareAddresses(masked));
  for (const { sign, pattern, write } of PAIRS) {
    if (!masked.includes(sign)) continue;
    const cover = '<'.repeat(sign.length);
    masked = masked.replace(pattern, (pair, from: number) => {
      const to = from + pair.length;
      spans.push({ from, to, inner: [from + sign.length, to - sign.length], write });
      return cover + pair.slice(sign.length, -sign.length) + cover;
    });
  }
  return spans.toSorted((a, b) => a.from - b.from);
}

/** Renders one line of Markdown. */
export function inline(line: string): Markup {
  if (!ANY_MARK.test(line)) return html`${line}`;
  const spans = spansOf(line);
  let next = 0;

  function renderRange(from: number, to: number): MarkupPart[] {
    const parts: MarkupPart[] = [];
    let at = from;
    for (let span = spans[next]; span && span.from < to; span = spans[next]) {
      next++;
      // If two spans overlap, the later one is rendered as plain text.
      if (span.from < at || span.to > to) continue;
      parts.push(line.slice(at, span.from), span.write(span.inner && renderRange(...span.inner)));
      at = span.to;
    }
    parts.push(line.slice(at, to));
    return parts;
  }

  return html`${renderRange(0, line.length)}`;
}
