/** The day as a match's score: how many assets rise, and how many fall. */
import { rowsToday } from '../../app/kit/today';
import { state } from '../../app/state';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';

interface Score {
  up: number;
  down: number;
}

/** A smaller change counts for neither side. */
const LEAST_CHANGE = 0.0005;

/** Of what the market prices. */
const changesOf = (live: LiveView): number[] =>
  rowsToday(live)
    .filter(({ asset }) => asset.kind === 'market')
    .map(({ dayPct }) => dayPct ?? 0);

export function score(live: LiveView | null | undefined): Score {
  const changes = live ? changesOf(live) : [];
  return {
    up: changes.filter((change) => change > LEAST_CHANGE).length,
    down: changes.filter((change) => change < -LEAST_CHANGE).length,
  };
}

function board(up: number | string, down: number | string): Markup {
  const label = T('Растут {a}, падают {b}', { a: up, b: down });
  return html`<div class="fb-score" role="img" aria-label="${label}"><span class="fb-t up">${T('Растут')}</span><b class="num">${up}<i>:</i>${down}</b><span class="fb-t dn">${T('Падают')}</span></div>`;
}

export function scoreboard(live: LiveView): Markup {
  // For the moment until the day is known the board keeps its place, or the page would jump.
  if (state.catchingUp && changesOf(live).length > 0) return board('–', '–');
  const { up, down } = score(live);
  return up || down ? board(up, down) : html``;
}
