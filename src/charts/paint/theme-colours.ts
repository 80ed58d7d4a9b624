/** The colours of the current theme for canvases, which can't use CSS variables. */
import type { ChartColours } from '../model/types';

export type { ChartColours };

/** The CSS variable of each colour, and the colour that is used if the theme doesn't set it. */
const COLOUR_PROPERTIES: Record<keyof ChartColours, readonly [property: string, otherwise: string]> = {
  pos: ['--pos', '#3D8BFF'],
  neg: ['--neg', '#FF4D5E'],
  accent: ['--accent', '#2F80FF'],
  grid: ['--grid', 'rgba(120,150,210,0.10)'],
  axis: ['--muted', '#6F82A8'],
  text: ['--text', '#EAF1FF'],
  cross: ['--cross', 'rgba(200,215,240,0.55)'],
  crossBg: ['--cross-bg', '#24365C'],
  onPos: ['--on-pos', '#fff'],
  onNeg: ['--on-neg', '#fff'],
  crossText: ['--cross-text', '#fff'],
  bg: ['--card-solid', '#0B1730'],
  ink: ['--chart-ink', ''],
  inkGold: ['--chart-ink-gold', ''],
  edge: ['--candle-edge', ''],
};

let cached: { look: string; colours: ChartColours } | null = null;

/**
 * Returns the colours of the current theme. The theme depends on the attributes of the root element, so the colours are
 * read again only when one of these has changed.
 */
export function getChartColors(): ChartColours {
  const root = document.documentElement;
  const rootAttributes = Array.from(root.attributes, ({ name, value }) => `${name}=${value};`).join('');
  if (cached?.look === rootAttributes) return cached.colours;
  const style = getComputedStyle(root);
  const read = Object.entries(COLOUR_PROPERTIES).map(([name, [property, otherwise]]) => [
    name,
    style.getPropertyValue(property).trim() || otherwise,
  ]);
  const fresh = Object.fromEntries(read) as ChartColours;
  // Other attributes of the root element change as well. If the colours are the same, the old object is returned, so
  // that charts aren't repainted.
  const colours = cached && JSON.stringify(cached.colours) === JSON.stringify(fresh) ? cached.colours : fresh;
  cached = { look: rootAttributes, colours };
  return colours;
}
