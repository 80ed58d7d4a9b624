/** The community's logo: a speech bubble with the bars of a sound wave. */
import { html, type Markup } from '../../foundation/text/markup';
import { getLogoColours } from './logo-colours';

/** Returns the SVG path of vertical bars, given as [x, length]. The centre of each bar is at the height `middle`. */
function bars(at: readonly (readonly [number, number])[], middle: number): string {
  return at.map(([x, length]) => `M${x} ${middle - length / 2}v${length}`).join('');
}

const VOICE = [
  [14, 2.8],
  [18, 6.8],
  [22, 4.4],
  [26, 1.8],
] as const;

export function renderCommunityLogo(skin: string): Markup {
  const theme = getLogoColours(skin);
  const id = `vo-${skin}`;
  const paper = theme.ball ? '#F2F5EF' : theme.line;
  const ink = theme.ball ? '#123A24' : theme.bg[1];
  const [odd, even] = theme.dn ? [theme.d, theme.dd] : [ink, ink];
  return html`<svg xmlns="http://www.w3.org/2000/svg" class="vo-mark" viewBox="0 0 40 40" aria-hidden="true"><defs>
    <linearGradient id="${id}-t" x2="1" y2="1"><stop stop-color="${theme.bg[0]}"/><stop offset="1" stop-color="${theme.bg[1]}"/></linearGradient>
    <linearGradient id="${id}-d" x2="1" y2="1"><stop stop-color="${theme.d2}"/><stop offset="1" stop-color="${theme.d}"/></linearGradient></defs>
    <rect x=".75" y=".75" width="38.5" height="38.5" rx="11" fill="url(#${id}-t)" stroke="${theme.edge}" stroke-width="1.2"/>
    <path fill="${paper}" fill-opacity=".97" d="M11 12h18a3 3 0 0 1 3 3v8.6a3 3 0 0 1-3 3H17.5L12 31v-4.4h-1a3 3 0 0 1-3-3V15a3 3 0 0 1 3-3z"/>
    <g fill="none" stroke-width="2.1" stroke-linecap="round"><path stroke="${odd}" d="${bars([VOICE[0], VOICE[2]], 19.3)}"/><path stroke="${even}" d="${bars([VOICE[1], VOICE[3]], 19.3)}"/></g>
    <circle cx="31.5" cy="12.5" r="2.6" fill="url(#${id}-d)"/></svg>`;
}
