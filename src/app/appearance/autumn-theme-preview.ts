/** The preview image of the autumn theme: a cloud, rain, maple leaves and a price line. */
import { html, type Markup } from '../../foundation/text/markup';
import { MAPLE_LEAF_PATH } from './maple-leaf-path';

function renderMapleLeaf(x: number, y: number, size: number, turn: number, colour: string): Markup {
  return html`<path fill="${colour}" transform="translate(${x} ${y}) rotate(${turn}) scale(${size / 24}) translate(-12 -12.5)" d="${MAPLE_LEAF_PATH}"/>`;
}

export function renderAutumnThemePreview(): Markup {
  return html`<svg viewBox="0 0 120 74" width="100%" height="100%" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
    <defs><linearGradient id="au-sky" x2="0" y2="1"><stop stop-color="#3a332e"/><stop offset="1" stop-color="#161514"/></linearGradient></defs>
    <path fill="url(#au-sky)" d="M0 0h120v74H0z"/>
    <path fill="#8f8a85" d="M19 28a6.5 6.5 0 0 1 .6-13 9.5 9.5 0 0 1 18-2.2 7.7 7.7 0 0 1 1.4 15.2z"/>
    <path stroke="#9fc4e8" stroke-width="1.6" stroke-linecap="round" d="M22 33l-2.5 6M30 33l-2.5 6M38 33l-2.5 6"/>
    <path fill="none" stroke="#FF8A3D" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" d="M6 66l16-9 12 5 18-15 13 7 19-17 12 6 24-19"/>
    ${renderMapleLeaf(95, 17, 24, 0, '#F6C744')}${renderMapleLeaf(103, 48, 16, 30, '#E9772E')}${renderMapleLeaf(61, 27, 14, -20, '#D2452F')}</svg>`;
}
