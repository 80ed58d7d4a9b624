/**
 * Renders the subset of Markdown that the library's articles can use. The text is read line by line and grouped into
 * blocks.
 */
import { icon } from '../../foundation/pictures/icon';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { shortenUrl, resolvePictureUrl, resolveUploadedVideoUrl } from './urls';
import { renderInlineMarkdown, renderPicture } from './inline';

const HEADING = /^(#{1,3})\s+(.+)$/s;
const RULE = /^(?:-{3,}|\*{3,})\s*$/;
const FIGURE = /^\s*([!@])\[([^\]]*)\]\(([^)\s]+)\)\s*$/;
const LINK_CARD = /^\s*<?(https?:\/\/[^\s<>]+)>?\s*$/;
const QUOTE = /^>\s?(.*)$/s;
const ITEM = /^\s*(?:[-*•]|(\d+)[.)])\s+(.+)$/s;
const LINE_BREAK = html`<br>`;

const joinWithLineBreaks = (lines: Markup[]): MarkupPart => lines.map((line, i) => (i > 0 ? [LINE_BREAK, line] : line));
const renderListItems = (lines: Markup[]): MarkupPart => lines.map((line) => html`<li>${line}</li>`);
/**
 * The `start` attribute of a numbered list. A picture or a blank line splits a list in two, and the second list
 * continues with the number that its first item has in the source.
 */
const renderStartAttribute = (first: number): MarkupPart => first !== 1 && html` start="${first}"`;

/** Blocks that consist of one or more consecutive lines. `first` is the number of the first list item. */
const MULTILINE_BLOCKS = {
  paragraph: (lines: Markup[]) => html`<p>${joinWithLineBreaks(lines)}</p>`,
  quote: (lines: Markup[]) => html`<blockquote>${joinWithLineBreaks(lines)}</blockquote>`,
  bullets: (lines: Markup[]) => html`<ul>${renderListItems(lines)}</ul>`,
  numbers: (lines: Markup[], first: number) => html`<ol${renderStartAttribute(first)}>${renderListItems(lines)}</ol>`,
};

type MultilineBlock = keyof typeof MULTILINE_BLOCKS;

function renderHeading([, signs = '', text = '']: RegExpExecArray): Markup {
  if (signs === '#') return html`<h2>${renderInlineMarkdown(text)}</h2>`;
  return signs === '##' ? html`<h3>${renderInlineMarkdown(text)}</h3>` : html`<h4>${renderInlineMarkdown(text)}</h4>`;
}

function renderFigure([, sign, text = '', address = '']: RegExpExecArray): MarkupPart {
  const source = sign === '!' ? resolvePictureUrl(address) : resolveUploadedVideoUrl(address);
  if (!source) return null;
  const caption = text && html`<figcaption>${text}</figcaption>`;
  if (sign === '!') return html`<figure>${renderPicture(source, text)}${caption}</figure>`;
  return html`<figure class="lib-vid"><video src="${source}" controls playsinline preload="metadata"></video>${caption}</figure>`;
}

function renderLinkCard([, address = '']: RegExpExecArray): Markup {
  const words = html`<span><b>${shortenUrl(address).split('/')[0]}</b><small>${address}</small></span>`;
  return html`<a class="lib-link" href="#" data-liburl="${address}">${icon('globe')}${words}${icon('arrowR')}</a>`;
}

/**
 * The patterns of blocks that consist of a single line, with the functions that render them. The first pattern that
 * matches is used.
 */
const SINGLE_LINE_BLOCKS: readonly (readonly [RegExp, (found: RegExpExecArray) => MarkupPart])[] = [
  [/^\s*$/, () => null],
  [HEADING, renderHeading],
  [RULE, () => html`<hr>`],
  [FIGURE, renderFigure],
  [LINK_CARD, renderLinkCard],
];

function parseLine(line: string): { block: MarkupPart } | { run: MultilineBlock; text: string; number?: number } {
  for (const [pattern, write] of SINGLE_LINE_BLOCKS) {
    const found = pattern.exec(line);
    if (found) return { block: write(found) };
  }
  const quoted = QUOTE.exec(line);
  if (quoted) return { run: 'quote', text: quoted[1] ?? '' };
  const item = ITEM.exec(line);
  if (!item) return { run: 'paragraph', text: line };
  const [, number, text = ''] = item;
  return number ? { run: 'numbers', text, number: Number(number) } : { run: 'bullets', text };
}

export function renderMarkdown(source: string | null | undefined): Markup {
  const blocks: MarkupPart[] = [];
  let openBlock: MultilineBlock | null = null;
  let lines: Markup[] = [];
  let first = 1;

  function startBlock(run: MultilineBlock | null, number = 1): void {
    if (openBlock === run) return;
    if (openBlock) blocks.push(MULTILINE_BLOCKS[openBlock](lines, first));
    openBlock = run;
    first = number;
    lines = [];
  }

  for (const line of (source ?? '').split(/\r\n?|\n/)) {
    const piece = parseLine(line);
    if ('run' in piece) {
      startBlock(piece.run, piece.number);
      lines.push(renderInlineMarkdown(piece.text));
    } else {
      startBlock(null);
      blocks.push(piece.block);
    }
  }
  startBlock(null);
  return html`${blocks}`;
}
