/** The library's small Markdown: a text is read line by line into blocks. Whatever is no mark is text. */
import { icon } from '../../foundation/pictures/icon';
import { html, type Markup, type Part } from '../../foundation/text/markup';
import { host, pic, videoSource } from './addresses';
import { inline, picture } from './inline';

/**
 * Four signs don't match, because a space must follow the first one to three, so "#### c" stays a
 * paragraph. The `s` flag lets "." also take U+2028 and U+2029, at which `md` doesn't split.
 */
const HEADING = /^(#{1,3})\s+(.+)$/s;
const RULE = /^(?:-{3,}|\*{3,})\s*$/;
const FIGURE = /^\s*([!@])\[([^\]]*)\]\(([^)\s]+)\)\s*$/;
const LINK_CARD = /^\s*<?(https?:\/\/[^\s<>]+)>?\s*$/;
const QUOTE = /^>\s?(.*)$/s;
/**
 * Group 1 is set only for a numbered item, and `read` picks the kind of list by it.
 */
const ITEM = /^\s*(?:[-*•]|(\d+)[.)])\s+(.+)$/s;
const BREAK = html`<br>`;

const broken = (lines: Markup[]): Part => lines.map((line, i) => (i > 0 ? [BREAK, line] : line));
const items = (lines: Markup[]): Part => lines.map((line) => html`<li>${line}</li>`);

/** The blocks that gather the lines which follow each other. */
const RUNS = {
  paragraph: (lines: Markup[]) => html`<p>${broken(lines)}</p>`,
  quote: (lines: Markup[]) => html`<blockquote>${broken(lines)}</blockquote>`,
  bullets: (lines: Markup[]) => html`<ul>${items(lines)}</ul>`,
  numbers: (lines: Markup[]) => html`<ol>${items(lines)}</ol>`,
};

type Run = keyof typeof RUNS;

function heading([, signs = '', text = '']: RegExpExecArray): Markup {
  if (signs === '#') return html`<h2>${inline(text)}</h2>`;
  return signs === '##' ? html`<h3>${inline(text)}</h3>` : html`<h4>${inline(text)}</h4>`;
}

/**
 * Returns null if the address is refused. Such a line shows nothing, but as a block it still ends
 * the paragraph or list above it.
 */
function figure([, sign, text = '', address = '']: RegExpExecArray): Part {
  const source = sign === '!' ? pic(address) : videoSource(address);
  if (!source) return null;
  const caption = text && html`<figcaption>${text}</figcaption>`;
  if (sign === '!') return html`<figure>${picture(source, text)}${caption}</figure>`;
  return html`<figure class="lib-vid"><video src="${source}" controls playsinline preload="metadata"></video>${caption}</figure>`;
}

function linkCard([, address = '']: RegExpExecArray): Markup {
  const words = html`<span><b>${host(address).split('/')[0]}</b><small>${address}</small></span>`;
  return html`<a class="lib-link" href="#" data-liburl="${address}">${icon('globe')}${words}${icon('arrowR')}</a>`;
}

/** The lines that are a block by themselves. */
const ALONE: readonly (readonly [RegExp, (found: RegExpExecArray) => Part])[] = [
  [/^\s*$/, () => null],
  [HEADING, heading],
  [RULE, () => html`<hr>`],
  [FIGURE, figure],
  [LINK_CARD, linkCard],
];

function read(line: string): { block: Part } | { run: Run; text: string } {
  // These must be tried before the runs, because a line that matches nothing ends up as a
  // paragraph. A blank line gives a null block, which is what parts two paragraphs.
  for (const [pattern, write] of ALONE) {
    const found = pattern.exec(line);
    if (found) return { block: write(found) };
  }
  const quoted = QUOTE.exec(line);
  if (quoted) return { run: 'quote', text: quoted[1] ?? '' };
  const item = ITEM.exec(line);
  return item ? { run: item[1] ? 'numbers' : 'bullets', text: item[2] ?? '' } : { run: 'paragraph', text: line };
}

export function md(source: string | null | undefined): Markup {
  const blocks: Part[] = [];
  let open: Run | null = null;
  let lines: Markup[] = [];

  // Writes out the open run and starts another, unless the line continues the same one. Call it
  // before adding the line to `lines`, which it empties.
  function turnTo(run: Run | null): void {
    if (open === run) return;
    if (open) blocks.push(RUNS[open](lines));
    open = run;
    lines = [];
  }

  for (const line of (source ?? '').split(/\r\n?|\n/)) {
    const piece = read(line);
    turnTo('run' in piece ? piece.run : null);
    if ('run' in piece) lines.push(inline(piece.text));
    else blocks.push(piece.block);
  }
  // No further line closes the last run, so without this call its lines would be lost.
  turnTo(null);
  return html`${blocks}`;
}
