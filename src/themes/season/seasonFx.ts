/**
 * The spring and summer themes. Spring shows falling petals, summer the sun and specks of light; neither depends on the
 * portfolio's change.
 */
import { getActiveSkin } from '../../app/appearance/skins';
import { QZ } from '../../foundation/qz';
import { createThemeActivation } from '../stage/theme-activation';
import type { Stage } from '../stage/painter';
import { getThemeSettings } from '../stage/settings';
import { renderSeasonThumbnail } from './thumbs';
import './season.css';

const IDS = ['spring', 'summer'] as const;
let season: (typeof IDS)[number] | null = null;

const cfg = (): { fx: boolean } => getThemeSettings('seasonFx', { fx: true });

const act = createThemeActivation({
  painter: {
    budget: { key: 'season', maxRateWhileScrolling: 20 },
    async load() {
      // The painter gets a function instead of the current value, so that it can notice a later
      // switch between spring and summer without being loaded again.
      const { paint } = await import('./painter');
      return (stage: Stage) => paint(stage, () => season === 'summer');
    },
  },
});

function apply(): void {
  // With `fx` off or another skin active, nothing matches and `season` becomes null. It is set
  // before `enter`, so the painter's function already answers for the new theme.
  season = IDS.find((id) => id === getActiveSkin().id && cfg().fx) ?? null;
  if (season) act.enter();
  else act.leave();
}

function state() {
  const now = act.state();
  // `parts` is only a default that `act.state()` may override; `on` and `canvas` come last and
  // win.
  return { parts: 0, ...now, on: season, canvas: now.painted };
}

export const seasonFx = { IDS, cfg, apply, thumb: renderSeasonThumbnail, state };
QZ.seasonFx = seasonFx;
