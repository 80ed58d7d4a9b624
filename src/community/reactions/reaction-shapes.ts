/**
 * The drawings of the twelve reactions on a grid of 64 units. Groups with a class "p-…" are animated by motions.css.
 */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { ReactionKind } from '../rules/records';
import { type ReactionPaint, getSvgPaint } from './gradients';

const shape = (d: string, fill: ReactionPaint, opacity = 1): Markup =>
  html`<path d="${d}" opacity="${opacity}" fill="${getSvgPaint(fill)}"/>`;
const line = (d: string, width: number, stroke: ReactionPaint = 'dark', opacity = 1): Markup =>
  html`<path d="${d}" fill="none" stroke-linecap="round" stroke-width="${width}" opacity="${opacity}" stroke="${getSvgPaint(stroke)}"/>`;
const oval = (x: number, y: number, rx: number, ry: number, fill: ReactionPaint, opacity = 1): Markup =>
  html`<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" opacity="${opacity}" fill="${getSvgPaint(fill)}"/>`;
const disc = (x: number, y: number, r: number, fill: ReactionPaint, opacity = 1): Markup =>
  oval(x, y, r, r, fill, opacity);
const animated = (name: string, ...parts: MarkupPart[]): Markup => html`<g class="p-${name}">${parts}</g>`;
const placed = (transform: string, ...parts: MarkupPart[]): Markup => html`<g transform="${transform}">${parts}</g>`;
const mirrored = (...parts: MarkupPart[]): Markup => placed('matrix(-1 0 0 1 64 0)', parts);
/** Draws the parts and their mirror image. */
const pair = (...parts: MarkupPart[]): MarkupPart => [parts, mirrored(parts)];

const gloss = (x: number, y: number, rx: number, ry: number, angle = -28): Markup =>
  placed(`rotate(${angle} ${x} ${y})`, oval(x, y, rx, ry, 'hl'));
const eyes = (x: number, y: number, rx: number, ry: number): MarkupPart =>
  [x, 64 - x].map((at) => [
    oval(at, y, rx, ry, 'dark'),
    disc(at + rx / 4, y - ry / 2.5, Math.max(0.9, rx * 0.34), '#FFFFFF', 0.9),
  ]);

const FACE = [disc(32, 32, 27, 'face'), disc(32, 32, 27, 'rim'), gloss(22, 14, 10, 5)];
const TEAR = [shape('M0-8C2-4 5-1 5 3A5 5 0 0 1-5 3C-5-1-2-4 0-8Z', 'tear'), oval(-1.7, 2, 1.1, 2, '#FFFFFF', 0.75)];
const PALM =
  'M7 36Q7 29 14 29C20 28 24 21 25 14C25 8 26 4 30 4C36 4 38 11 37 17L35 26H44V59H25C19 59 17 57 13 57Q7 57 7 50Z';
const HAND = [
  shape(PALM, 'skin'),
  [0, 1, 2, 3].map(
    (i) =>
      html`<rect x="${34 - i}" y="${25 + i * 8.5}" width="${24 - i * 1.4}" height="9" rx="4.5" stroke-width=".9" stroke="#D98400" fill="${getSvgPaint('skin')}"/>`,
  ),
  shape(PALM, 'rim', 0.45),
];
const HEART =
  'M32 58C19 49 4 38 4 23C4 13 11 7 19 7C25 7 30 11 32 16C34 11 39 7 45 7C53 7 60 13 60 23C60 38 45 49 32 58Z';
const OX_EAR = [shape('M18 26C12 22 5 24 2 29C6 35 13 36 19 33Z', 'ox'), oval(10.5, 29.3, 4.6, 2.4, '#F0A39A')];
const BEAR_EAR = [disc(13, 15, 9.5, 'brown'), disc(13, 15, 5.2, 'muzzle')];
const ears = (ear: MarkupPart): MarkupPart => [animated('earl', ear), animated('earr', mirrored(ear))];
const PUFF = [disc(23, 54, 3, '#FFFFFF'), disc(20, 55.5, 2.2, '#FFFFFF')];

export const REACTION_SHAPES: Readonly<Record<ReactionKind, Markup>> = {
  up: animated('thumb', HAND, gloss(30, 12, 5, 2.4, -80), gloss(17, 36, 7, 3.5)),
  down: animated('thumbd', placed('matrix(1 0 0 -1 0 64)', HAND), gloss(30, 45, 5, 2.2, 80), gloss(18, 15, 7, 3.5)),
  like: animated(
    'beat',
    shape(HEART, 'red'),
    shape(HEART, 'rim-d', 0.7),
    gloss(17, 17, 8, 5),
    disc(46, 15, 1.8, '#FFFFFF', 0.8),
  ),
  fire: html`${[
    animated(
      'flame',
      shape(
        'M33 2C35 13 44 17 46 27C49 25 50 22 50 19C60 33 58 61 32 61C9 61 5 39 14 24C15 29 17 31 19 32C18 19 25 9 33 2Z',
        'fo',
      ),
      gloss(26, 22, 8, 2.6, -66),
    ),
    animated(
      'flame2',
      shape('M33 27C34 36 44 40 44 49C44 56 39 60 32 60C22 60 18 52 23 42C24 45 25 46 27 46C26 38 29 32 33 27Z', 'fi'),
    ),
  ]}`,
  laugh: animated(
    'shake',
    FACE,
    pair(line('M16 27Q22 19 28 27', 3.2)),
    shape('M15 34Q32 38 49 34C49 46 41 53 32 53S15 46 15 34Z', 'dark'),
    shape('M17 36Q32 39.5 47 36L45.5 40.5Q32 43.5 18.5 40.5Z', '#FFFFFF'),
    shape('M23 50Q32 42 41 50Q32 56 23 50Z', 'red'),
    animated('tearl', TEAR),
    animated('tearr', TEAR),
  ),
  wow: animated(
    'wow',
    FACE,
    animated('brows', pair(line('M17 18Q21 13 27 15', 2.4))),
    eyes(23, 27, 3.6, 5.6),
    animated('mouth', oval(32, 45, 6.6, 8.4, 'dark'), oval(32, 49, 4, 3.2, 'red')),
  ),
  sad: animated(
    'sad',
    FACE,
    pair(line('M15 24Q22 23 27 18', 2.4)),
    eyes(23, 31, 3.2, 4.2),
    line('M23 48Q32 40 41 48', 3.2),
    animated('tear', TEAR),
  ),
  rocket: animated(
    'rocket',
    placed(
      'rotate(45 32 32)',
      animated(
        'exh',
        shape('M25 48H39C40 57 35 62 32 69C29 62 24 57 25 48Z', 'fo'),
        shape('M28 48H36C36 54 34 57 32 61C30 57 28 54 28 48Z', 'fi'),
      ),
      pair(shape('M23 29C15 33 12 42 13 52L25 44Z', 'red')),
      shape('M32-4C45 7 46 28 40 46H24C18 28 19 7 32-4Z', 'metal'),
      shape('M32-4C36.5 0 39.5 5 41 11Q32 8 23 11C24.5 5 27.5 0 32-4Z', 'red'),
      shape('M24 45H40L38.5 50H25.5Z', '#4A5266'),
      line('M24.5 15Q22.5 27 26 40', 1.4, '#FFFFFF', 0.8),
      disc(32, 23, 6.8, '#7C869B'),
      disc(32, 23, 5, 'glass'),
      disc(30, 22, 1.3, '#FFFFFF', 0.9),
    ),
  ),
  poop: animated(
    'squash',
    shape('M15 39H49A10 10 0 0 1 49 60H15A10 10 0 0 1 15 39Z', 'poo'),
    shape('M20 25H44A9 9 0 0 1 44 44H20A9 9 0 0 1 20 25Z', 'poo'),
    shape('M24 28C15 28 16 17 24 15C30 13 33 10 31 3C38 5 42 10 41 16C49 18 48 28 40 28Z', 'poo'),
    gloss(26, 19, 5, 2),
    gloss(12, 45, 4.5, 2),
    pair(oval(24.5, 35, 5.2, 6.2, '#FFFFFF'), oval(25.3, 35.6, 2.5, 3.1, 'dark')),
    shape('M21 46H43C42 53 37 56 32 56S22 53 21 46Z', 'dark'),
    shape('M26 54Q32 48 38 54Q32 58 26 54Z', '#FF8FA3'),
  ),
  clown: animated(
    'tilt',
    pair(disc(15, 13, 7.5, 'hair'), disc(8.5, 21, 7.5, 'hair'), disc(7, 31, 6, 'hair')),
    disc(32, 35, 24, 'white'),
    disc(32, 35, 24, 'rim-d', 0.45),
    pair(shape('M22 17L27 28L22 38L17 28Z', 'blue')),
    eyes(22, 28, 2.4, 3),
    shape('M15 42Q16 38 21 41Q32 47 43 41Q48 38 49 42C47 51 39 55.5 32 55.5S17 51 15 42Z', 'red'),
    shape('M20 44Q32 50 44 44Q32 58 20 44Z', 'dark'),
    animated('nose', disc(32, 36, 6, 'red'), disc(30, 33.8, 1.6, '#FFFFFF', 0.85)),
  ),
  bull: animated(
    'charge',
    pair(shape('M20 24C8 23 3 14 7 3C10 11 15 14 24 15Z', 'horn')),
    ears(OX_EAR),
    shape('M32 12C44 12 51 19 50 31L47 46H17L14 31C13 19 20 12 32 12Z', 'ox'),
    shape('M24 14Q32 7 40 14L37 20L34.5 17.5L32 23L29.5 17.5L27 20Z', '#4A2511'),
    pair(line('M19 24L28 28', 2.4)),
    eyes(23.5, 31.5, 2.6, 3),
    oval(32, 46, 17, 11, 'oxm'),
    pair(oval(25.5, 45, 2.5, 3.2, 'dark')),
    line('M28 51A5.5 5.5 0 1 0 36 51', 2.4, 'gold'),
    html`<g class="p-steam left">${PUFF}</g><g class="p-steam right">${mirrored(PUFF)}</g>`,
  ),
  bear: animated(
    'bob',
    ears(BEAR_EAR),
    disc(32, 35, 25, 'brown'),
    disc(32, 35, 25, 'rim-d', 0.55),
    eyes(22, 31, 2.7, 3.2),
    oval(32, 45, 12, 10, 'muzzle'),
    oval(32, 40.5, 5, 3.6, 'dark'),
    oval(30.5, 39.3, 1.7, 0.9, '#FFFFFF', 0.7),
    pair(line('M32 44Q32 51 26.5 48.5', 1.6)),
  ),
};
