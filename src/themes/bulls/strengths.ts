/** How visible the bull and the bear are in each mood, and how many sparks drift in which direction. */
import type { Mood } from '../mood/moods';

/**
 * How visible the bull and the bear are, from 0 to 1. `calm` shows both figures faintly, and `rage` makes the visible
 * figure stronger.
 */
export type FigureStrengths = Record<'bull' | 'bear' | 'rage' | 'calm', number>;

export const NO_FIGURES: Readonly<FigureStrengths> = { bull: 0, bear: 0, rage: 0, calm: 0 };

export const FIGURE_STRENGTHS: Record<Mood, Readonly<FigureStrengths>> = {
  gold: { ...NO_FIGURES, bull: 1, rage: 1 },
  sun: { ...NO_FIGURES, bull: 0.7 },
  clouds: { ...NO_FIGURES, calm: 1 },
  rain: { ...NO_FIGURES, bear: 0.7 },
  storm: { ...NO_FIGURES, bear: 1, rage: 1 },
};

export type Direction = 'up' | 'down' | 'calm' | 'none';

export interface SparkPlan {
  direction: Direction;
  rage: boolean;
  count: number;
  /** In pixels per second. */
  speed: { far: number; near: number };
}

export function planSparks({ bull, bear, rage, calm }: Readonly<FigureStrengths>, power: number): SparkPlan {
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
