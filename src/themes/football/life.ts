/** Everything that moves in the stadium, and the frame rate that it needs. */
import type { Mood } from '../mood/moods';
import { hasReachedTargets } from '../stage/blend';
import { type Fans, createFans } from './match/fans';
import { type Match, createMatch } from './match/match';
import { type Downpour, createDownpour, WEATHER_BY_MOOD, type StadiumWeather } from './weather';

export interface StadiumLife {
  weather: StadiumWeather;
  match: Match;
  fans: Fans;
  downpour: Downpour;
}

/** Creates a stadium with the weather of a mood, in which nothing moves yet. */
export const createQuietStadium = (mood: Mood): StadiumLife => ({
  weather: { ...WEATHER_BY_MOOD[mood] },
  match: createMatch(),
  fans: createFans(),
  downpour: createDownpour(),
});

const SETTLING = 20;

export function getWantedFrameRate(
  { weather, match, fans, downpour }: StadiumLife,
  mood: Mood,
  power: number,
  crowd: boolean,
): number {
  const byPower = (max: number, normal: number, soft: number): number =>
    power >= 1.5 ? max : power < 0.9 ? soft : normal;
  if (match.play || match.celebration || fans.sparks.length || fans.confetti.length) return byPower(45, 30, 20);
  const least = hasReachedTargets(weather, WEATHER_BY_MOOD[mood]) ? 0 : SETTLING;
  if (weather.rain > 0.05 || downpour.flash > 0.01) return Math.max(least, byPower(40, 24, 15));
  // The loop continues until all camera flashes have ended. Otherwise the last one would stay on the screen until the
  // next play.
  return Math.max(least, (mood === 'sun' && crowd) || fans.flashes.length ? byPower(12, 8, 8) : 0);
}
