/** The themes spring and summer: one layer of petals or of specks of light, without a mood. */
import { skin } from '../../app/look/skins';
import { QZ } from '../../foundation/qz';
import { createAct } from '../stage/act';
import type { Stage } from '../stage/painter';
import { themeSettings } from '../stage/settings';
import { thumb } from './thumbs';
import './season.css';

const IDS = ['spring', 'summer'] as const;
let season: (typeof IDS)[number] | null = null;

const cfg = (): { fx: boolean } => themeSettings('seasonFx', { fx: true });

const act = createAct({
  painter: {
    budget: { key: 'season', scrollCap: 20 },
    async load() {
      const { paint } = await import('./painter');
      return (stage: Stage) => paint(stage, () => season === 'summer');
    },
  },
});

function apply(): void {
  season = IDS.find((id) => id === skin().id && cfg().fx) ?? null;
  if (season) act.enter();
  else act.leave();
}

function state() {
  const now = act.state();
  return { parts: 0, ...now, on: season, canvas: now.painted };
}

export const seasonFx = { IDS, cfg, apply, thumb, state };
QZ.seasonFx = seasonFx;
