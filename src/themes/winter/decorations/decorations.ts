/**
 * The garland and the icicles below the top bar. They are built again when the bar's width changes; the style sheet
 * animates them.
 */
import { html, setInnerHtml } from '../../../foundation/text/markup';
import type { Mood } from '../../mood/moods';
import { getElementBox } from '../../sky/page-outlines';
import type { Stage } from '../../stage/painter';
import type { WinterAir } from '../snow/flakes';
import { setFrostPatterns } from './frost';
import { renderGarland } from './garland';
import { renderIcicles } from './icicles';

/**
 * Both values end up as data attributes on the layer's root. An `ice` other than '0' also makes
 * `show` draw the frost patterns, so of these moods rain and storm are the ones that cost that
 * time.
 */
const BY_MOOD: Record<Mood, { lights: string; ice: string }> = {
  gold: { lights: 'chase', ice: '0' },
  sun: { lights: 'on', ice: '0' },
  clouds: { lights: 'off', ice: '0' },
  rain: { lights: 'off', ice: '1' },
  storm: { lights: 'off', ice: '2' },
};

export function createDecorations(stage: Stage, air: WinterAir) {
  const root = stage.layer(Object.assign(document.createElement('div'), { id: 'wn-deco', hidden: true }), 'front');
  let builtFor = 0;
  let placedAt = '';

  function place(): void {
    const bar = getElementBox('.topbar');
    const hidden = !bar?.width || air.splash;
    const [left, top, width] = hidden
      ? [0, 0, 0]
      : [Math.round(bar.left), Math.round(bar.bottom - 6), Math.round(bar.width)];
    // `placedAt` starts as an empty string, which no position equals, so the first call always
    // writes the styles. Later calls with an unchanged position stop here and leave the page
    // alone.
    if (placedAt === `${left}:${top}:${width}`) return;
    placedAt = `${left}:${top}:${width}`;
    root.hidden = hidden;
    Object.assign(root.style, { left: `${left}px`, top: `${top}px`, width: `${width}px` });
    // `builtFor` keeps its value while the layer is hidden. If a bar 1200 pixels wide disappears
    // and returns at that width, the old icicles are shown again; building them anew would draw
    // other random lengths.
    if (hidden || width === builtFor) return;
    builtFor = width;
    setInnerHtml(
      root,
      html`<div class="wn-ice">${renderIcicles(air.random, width)}</div><div class="wn-garland">${renderGarland(width)}</div>`,
    );
  }

  function show(garlandOn: boolean): void {
    const { lights, ice } = BY_MOOD[air.mood];
    const shown = air.weatherOn && !air.splash;
    // A splash or switched-off weather overrides the mood, while the garland setting affects the
    // lights alone and leaves the ice as it is.
    const modes = { garland: shown && garlandOn ? lights : 'none', ice: shown ? ice : '0' };
    if (modes.garland !== root.dataset['garland'] || modes.ice !== root.dataset['ice'])
      Object.assign(root.dataset, modes);
    // Drawing the frost takes a tenth of a second, and most days don't need it.
    if (air.weatherOn && ice !== '0') setFrostPatterns();
    root.classList.toggle('still', stage.reduced);
  }

  return { place, show, state: () => ({ garland: root.dataset['garland'], ice: root.dataset['ice'] }) };
}
