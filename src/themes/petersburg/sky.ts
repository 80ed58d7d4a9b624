/** Computes the sky's colours from the sun's altitude and the weather. */
import { clamp } from '../../foundation/helpers';
import { mixColours, type Rgb } from '../scene/colours';
import type { SkyColours } from './drawn-city';

type Keyframe = readonly [alt: number, top: string, middle: string, horizon: string];

const DEEP_NIGHT: Keyframe = [-20, '#060A14', '#0B1222', '#151D33'];
const HIGH_NOON: Keyframe = [45, '#5D8AC1', '#A3BEDB', '#D2DFEC'];
const SKY: readonly Keyframe[] = [
  DEEP_NIGHT,
  [-12, '#0B1328', '#18213F', '#2A3158'],
  [-7, '#1A2550', '#4E5084', '#B98399'],
  [-3, '#22336A', '#7A6A9E', '#EDA58A'],
  [1.5, '#2E4B7E', '#B88AA0', '#F6BC7E'],
  [8, '#4A6FA3', '#A9B6CC', '#F3D7AE'],
  [20, '#6C8FBC', '#AFC3D8', '#DCE5EE'],
  HIGH_NOON,
];
const WHITE_NIGHT_FLOOR = -7.5;

/** Returns how dark clouds and the grey of bad weather are at this altitude of the sun, from 0 by day to 1 at night. */
export const getNightDarkness = (alt: number): number => clamp((4 - alt) / 14, 0, 1);

export const getGloom = ({ cloud, dark }: Record<'cloud' | 'dark', number>): number =>
  clamp(cloud * (0.35 + 0.65 * dark), 0, 1);

/**
 * Returns the sky's colours at the top, in the middle and at the horizon. Clouds make them grey, most of all at the
 * horizon; `gloom` is how strongly, from 0 to 1.
 */
export function getSkyColours(sunAlt: number, white: boolean, gloom: number): SkyColours {
  const alt = white ? Math.max(sunAlt, WHITE_NIGHT_FLOOR) : sunAlt;
  const low = SKY.findLast(([at]) => at <= alt) ?? DEEP_NIGHT;
  const high = SKY.find(([at]) => at > alt) ?? HIGH_NOON;
  const share = high === low ? 0 : (alt - low[0]) / (high[0] - low[0]);
  const night = getNightDarkness(alt);
  const grey = mixColours('#8E97A4', '#262C36', night);
  const band = (from: string, to: string, down: number): Rgb =>
    mixColours(
      mixColours(from, to, share),
      mixColours(grey, '#3a4250', 0.15 * down * night),
      gloom * (0.55 + 0.25 * down),
    );
  return [band(low[1], high[1], 0), band(low[2], high[2], 1), band(low[3], high[3], 2)];
}
