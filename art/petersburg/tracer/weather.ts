// The three lights: day, cloudy day and night. Every ray computes all three at once, with nine numbers: three colours
// for each light.
import type { Rgb } from './material';

export const LIGHTS = ['day', 'dull', 'night'] as const;
export type Light = (typeof LIGHTS)[number];
export const CHANNELS = 9;
export const DULL = 3;
export const NIGHT = 6;

export const SUNLIGHT: Rgb = [2.5, 1.95, 1.25];

interface Weather {
  zenith: Rgb;
  horizon: Rgb;
  haze: Rgb;
  /** The distance in metres at which haze hides two thirds of what is behind it. */
  sight: number;
  /** How wet the streets are. */
  rain: number;
  /** The river's own colour, below its reflections. */
  deep: Rgb;
  bloom: number;
  exposure: number;
  /** How long reflected lights look. Against a dark sky much more of them is visible. */
  streak: number;
}

export const WEATHER: Record<Light, Weather> = {
  day: {
    zenith: [0.2, 0.36, 0.74],
    horizon: [0.5, 0.62, 0.84],
    haze: [0.62, 0.74, 0.95],
    sight: 3400,
    rain: 0.08,
    deep: [0.012, 0.04, 0.075],
    bloom: 0.04,
    exposure: 0.64,
    streak: 1,
  },
  dull: {
    zenith: [1.25, 1.28, 1.36],
    horizon: [0.55, 0.6, 0.68],
    haze: [0.26, 0.31, 0.39],
    sight: 1900,
    rain: 0.8,
    deep: [0.02, 0.032, 0.04],
    bloom: 0,
    exposure: 0.66,
    streak: 1,
  },
  night: {
    zenith: [0.06, 0.095, 0.21],
    horizon: [0.04, 0.055, 0.115],
    haze: [0.016, 0.024, 0.055],
    sight: 1500,
    rain: 0.7,
    deep: [0.001, 0.003, 0.008],
    bloom: 0.45,
    exposure: 0.8,
    streak: 2,
  },
};

const ZENITH = Float64Array.from(LIGHTS.flatMap((light) => WEATHER[light].zenith));
const HORIZON = Float64Array.from(LIGHTS.flatMap((light) => WEATHER[light].horizon));

/**
 * One colour channel of the sky in a direction; `rise` is the sine of its angle above the horizon. Below the horizon it
 * is dark ground.
 */
export function sky(channel: number, rise: number): number {
  if (rise < 0) return HORIZON[channel] * 0.3;
  return HORIZON[channel] + (ZENITH[channel] - HORIZON[channel]) * Math.sqrt(rise);
}
