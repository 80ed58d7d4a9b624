/** The day as a match's score: how many assets rise, and how many fall. */
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';

interface Score {
  up: number;
  down: number;
}

/** A smaller change counts for neither side. */
const LEAST_CHANGE = 0.0005;

export function score(live: LiveView | null | undefined): Score {
  const rows = live ? engine.assetRows(live) : [];
  const changes = rows.filter(({ asset }) => asset.kind === 'market').map(({ dayPct }) => dayPct ?? 0);
  return {
    up: changes.filter((change) => change > LEAST_CHANGE).length,
    down: changes.filter((change) => change < -LEAST_CHANGE).length,
  };
}

export function scoreboard({ up, down }: Score): Markup {
  if (!up && !down) return html``;
  const label = T('Растут {a}, падают {b}', { a: up, b: down });
  return html`<div class="fb-score" role="img" aria-label="${label}"><span class="fb-t up">${T('Растут')}</span><b class="num">${up}<i>:</i>${down}</b><span class="fb-t dn">${T('Падают')}</span></div>`;
}
