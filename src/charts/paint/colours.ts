/** The colours of the look on screen, for canvases, which can't read a style sheet by themselves. */
import type { ChartColours } from '../model/types';

export type { ChartColours };

/** Each colour's custom property, and what stands in when the look doesn't say. */
const PROPERTIES: Record<keyof ChartColours, readonly [property: string, otherwise: string]> = {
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

let known: { look: string; colours: ChartColours } | null = null;

/** The look hangs on the root element's attributes: only when one of them changes are the colours read again. */
export function theme(): ChartColours {
  const root = document.documentElement;
  const look = Array.from(root.attributes, ({ name, value }) => `${name}=${value};`).join('');
  if (known?.look === look) return known.colours;
  const style = getComputedStyle(root);
  const read = Object.entries(PROPERTIES).map(([name, [property, otherwise]]) => [
    name,
    style.getPropertyValue(property).trim() || otherwise,
  ]);
  const fresh = Object.fromEntries(read) as ChartColours;
  // The horizon and the mood are written there too. While the record stays the same one, no chart is painted anew.
  const colours = known && JSON.stringify(known.colours) === JSON.stringify(fresh) ? known.colours : fresh;
  known = { look, colours };
  return colours;
}
