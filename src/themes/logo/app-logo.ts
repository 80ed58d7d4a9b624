/**
 * The app's logo: a «D» on a page of a diary, with a price line inside and the theme's sign at the line's highest
 * point.
 */
import { html, type Markup } from '../../foundation/text/markup';
import { renderPeakSign } from './peak-signs';
import { type LogoColours, getLogoColours } from './logo-colours';

export interface LogoOptions {
  /** Whether the logo appears with an animation: its lines are drawn, then the sign drops in. */
  animated?: boolean;
  /** Makes the ids inside the SVG different from those of other logos on the page. */
  id?: string;
  /** False leaves out the square behind the logo. */
  tile?: boolean;
}

const LINE = { left: 36.5, width: 26 };
/** The x of each turn of the price line and of its end, as shares of the line's width. */
const TURNS = [0.2548, 0.4905, 0.7529, 1];

/**
 * Returns a gradient for the price line: one colour where the line rises, another where it falls, with a sharp border
 * at every turn.
 */
function renderPriceGradient(id: string, rise: string, fall: string): Markup {
  const stops = TURNS.map((end, i) => {
    const colour = i % 2 === 0 ? rise : fall;
    return html`<stop offset="${TURNS[i - 1] ?? 0}" stop-color="${colour}"/><stop offset="${end}" stop-color="${colour}"/>`;
  });
  return html`<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="${LINE.left}" x2="${LINE.left + LINE.width}" y1="0" y2="0">${stops}</linearGradient>`;
}

function renderGradients(theme: LogoColours, id: string): Markup {
  const body = theme.dd
    ? html`<stop offset=".42" stop-color="${theme.d}"/><stop offset=".6" stop-color="${theme.dd}"/>`
    : html`<stop offset=".55" stop-color="${theme.d}"/>`;
  return html`<defs>
    <linearGradient id="${id}-t" x2="0" y2="1"><stop stop-color="${theme.bg[0]}"/><stop offset="1" stop-color="${theme.bg[1]}"/></linearGradient>
    <linearGradient id="${id}-d" x2="1" y2="1"><stop stop-color="${theme.d2}"/>${body}</linearGradient>
    ${theme.dn && renderPriceGradient(`${id}-l`, theme.line, theme.dn)}
  </defs>`;
}

/**
 * Returns the styles that animate the logo. They describe only where the animation begins, so a browser that shows no
 * animations shows the whole logo at once.
 */
function renderAnimationStyle(id: string): Markup {
  return html`<style>
    .${id}-d{stroke-dasharray:160;animation:${id}-d .9s cubic-bezier(.6,.1,.3,1) both}
    .${id}-l{stroke-dasharray:70;animation:${id}-l 1.1s cubic-bezier(.6,.1,.3,1) .25s both}
    .${id}-p{transform-origin:57px 38px;animation:${id}-p .55s cubic-bezier(.3,1.6,.5,1) 1.15s both}
    @keyframes ${id}-d{from{stroke-dashoffset:160}}
    @keyframes ${id}-l{from{stroke-dashoffset:70}}
    @keyframes ${id}-p{from{opacity:0;transform:translateY(-6px) scale(.3)}}
  </style>`;
}

function renderTile(theme: LogoColours, id: string): Markup {
  return html`<rect x="1" y="1" width="98" height="98" rx="22" fill="url(#${id}-t)" stroke="${theme.edge}"/>`;
}

export function renderAppLogo(skin: string, { animated = false, id: wanted, tile = true }: LogoOptions = {}): Markup {
  const theme = getLogoColours(skin);
  const id = `jv-${wanted || skin || 'x'}`;
  const metal = `url(#${id}-d)`;
  const pitch =
    theme.ball &&
    html`<g fill="none" stroke="${theme.grid}" stroke-width=".8"><circle cx="50" cy="50" r="13"/><path d="M50 5v90"/></g>`;
  return html`<svg xmlns="http://www.w3.org/2000/svg" class="jv-logo" viewBox="0 0 100 100" role="img" aria-label="Jovimar">${renderGradients(theme, id)}${animated && renderAnimationStyle(id)}${tile && renderTile(theme, id)}${pitch}
    <path stroke="${theme.grid}" d="M33 40.8h36M33 50h39M33 59.2h36"/>
    <path stroke="${theme.inner}" stroke-width=".9" d="M35.5 31v38"/>
    <path class="${id}-d" fill="none" stroke="${metal}" stroke-width="2.4" stroke-linejoin="round" pathLength="159" d="M29.5 50V26.85H52a23.15 23.15 0 0 1 0 46.3H29.5z"/>
    <path class="${id}-l" fill="none" stroke="${theme.dn ? `url(#${id}-l)` : theme.line}" stroke-width="3.7" stroke-linecap="round" stroke-linejoin="round" d="M36.5 62 43.12 49 49.25 60.5 56.08 40 62.5 57.5"/>
    <g class="${id}-p">${renderPeakSign(theme, metal)}</g></svg>`;
}
