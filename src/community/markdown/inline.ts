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

function link(address: string, content: MarkupPart): Markup {
  return html`<a class="lib-a" href="#" data-liburl="${address}">${content}</a>`;
}

/**
 * Replaces ranges that are already recognized with "<", so that later searches skip them. "<" is neither a letter, a
 * space nor a Markdown character, and it ends a bare address. The result is only searched, never rendered.
 */
function covered(line: string, taken: readonly { from: number; to: number }[]): string {
  let rest = '';
  for (const { from, to } of taken) rest += line.slice(rest.length, from) + '<'.repeat(to - from);
  return rest + line.slice(rest.length);
}

function pictures(line: string): Span[] {
  return findBrackets(line, '![', () => true).map(({ from, middle, to }) => {
    const source = pic(line.slice(middle + 2, to - 1));
    return { from, to, write: () => source && picture(source, line.slice(from + 2, middle)) };
  });
}

function links(line: string, rest: string): Span[] {
  const found = findBrackets(
    rest,
    '[',
    ({ from, middle, to }) => middle > from + 1 && WEB.test(rest.slice(middle + 2, to - 1)),
  );
  return found.map(({ from, middle, to }) => ({
    from,
    to,
    inner: [from + 1, middle],
    write: (content) => link(line.slice(middle + 2, to - 1), content),
  }));
}

function bareAddresses(rest: string): Span[] {
  return Array.from(rest.matchAll(BARE_ADDRESS), ({ 0: address, index: from }) => ({
    from,
    to: from + address.length,
    write: () => link(address, host(address)),
  }));
}

function spansOf(line: string): Span[] {
  const spans: Span[] = [];
  let rest = line;
  const take = (found: readonly Span[]): void => {
    for (const span of found) spans.push(span);
    rest = covered(rest, found);
  };
  if (line.includes('![')) take(pictures(line));
  if (line.includes('](http')) take(links(line, rest));
  if (rest.includes('http')) take(bareAddresses(rest));
  for (const { sign, pattern, write } of PAIRS) {
    if (!rest.includes(sign)) continue;
    const cover = '<'.repeat(sign.length);
    rest = rest.replace(pattern, (pair, from: number) => {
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

  function stretch(from: number, to: number): MarkupPart[] {
    const parts: MarkupPart[] = [];
    let at = from;
    for (let span = spans[next]; span && span.from < to; span = spans[next]) {
      next++;
      // If two spans overlap, the later one is rendered as plain text.
      if (span.from < at || span.to > to) continue;
      parts.push(line.slice(at, span.from), span.write(span.inner && stretch(...span.inner)));
      at = span.to;
    }
    parts.push(line.slice(at, to));
    return parts;
  }

  return html`${stretch(0, line.length)}`;
}
