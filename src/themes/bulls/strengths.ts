/** How strongly bull and bear show in each mood, and the sparks that belong to it. */
import type { Mood } from '../mood/moods';

/** Each from 0 to 1. */
export type Strengths = Record<'bull' | 'bear' | 'rage' | 'calm', number>;

export const NOBODY: Readonly<Strengths> = { bull: 0, bear: 0, rage: 0, calm: 0 };

export const TARGETS: Record<Mood, Readonly<Strengths>> = {
  gold: { ...NOBODY, bull: 1, rage: 1 },
  sun: { ...NOBODY, bull: 0.7 },
  clouds: { ...NOBODY, calm: 1 },
  rain: { ...NOBODY, bear: 0.7 },
  storm: { ...NOBODY, bear: 1, rage: 1 },
};

export type Direction = 'up' | 'down' | 'calm' | 'none';

export interface SparkPlan {
  direction: Direction;
  rage: boolean;
  count: number;
  /** In pixels per second. */
  speed: { far: number; near: number };
}

export function sparkPlan({ bull, bear, rage, calm }: Readonly<Strengths>, power: number): SparkPlan {
  const direction = calm > 0.5 ? 'calm' : bull + bear === 0 ? 'none' : bull >= bear ? 'up' : 'down';
  const full = direction === 'calm' ? 14 : (bull + bear) * (26 + 30 * rage);
  const haste = 1 + 0.8 * rage;
  return {
    direction,
    rage: rage > 0.5,
    count: Math.round(full * Math.max(0.4, power)),
    speed: direction === 'calm' ? { far: 4, near: 7 } : { far: 20 * haste, near: 38 * haste },
  };
}
