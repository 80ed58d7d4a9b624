/** The score of the football theme: how many assets rise today, and how many fall. */
import { isTodayChangeKnown, getHeldAssetRows } from '../../app/kit/today-change';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { keepResultWhileCatchingUp } from '../stage/keep-result-while-catching-up';

interface Score {
  up: number;
  down: number;
}

/** An asset counts as rising or falling only if its change today is larger than this fraction. */
const LEAST_CHANGE = 0.0005;

function countScore(rows: readonly AssetRow[]): Score {
  const changes = rows.filter(({ asset }) => asset.kind === 'market').map(({ dayPct }) => dayPct ?? 0);
  return {
    up: changes.filter((change) => change > LEAST_CHANGE).length,
    down: changes.filter((change) => change < -LEAST_CHANGE).length,
  };
}

export const getPortfolioScore = (live: LiveView | null | undefined): Score =>
  countScore(live ? getHeldAssetRows(live) : []);

const boardOf = keepResultWhileCatchingUp(countScore);

export function renderScoreboard(live: LiveView): Markup {
  const { up, down } = boardOf(live);
  if (!up && !down) return html``;
  // While today's changes aren't known, the score has dashes, so that its place isn't empty.
  const [a, b] = isTodayChangeKnown(live) ? [up, down] : ['–', '–'];
  const label = T('Растут {a}, падают {b}', { a, b });
  return html`<div class="fb-score" role="img" aria-label="${label}"><span class="fb-t up">${T('Растут')}</span><b class="num">${a}<i>:</i>${b}</b><span class="fb-t dn">${T('Падают')}</span></div>`;
}
