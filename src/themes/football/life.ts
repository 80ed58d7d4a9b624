/** Everything that moves in the stadium, and the frame rate that it needs. */
import type { Mood } from '../mood/moods';
import { arrived } from '../stage/blend';
import { type Fans, newFans } from './match/fans';
import { type Match, newMatch } from './match/match';
import { type Downpour, newDownpour, TARGETS, type Weather } from './weather';

export interface Life {
  weather: Weather;
  match: Match;
  fans: Fans;
  downpour: Downpour;
}

/** The weather of a mood, with nothing that moves. */
export const atRest = (mood: Mood): Life => ({
  weather: { ...TARGETS[mood] },
  match: newMatch(),
  fans: newFans(),
  downpour: newDownpour(),
});

const SETTLING = 20;

export function fpsWanted({ weather, match, fans, downpour }: Life, mood: Mood, power: number, crowd: boolean): number {
  const byPower = (max: number, normal: number, soft: number): number =>
    power >= 1.5 ? max : power < 0.9 ? soft : normal;
  if (match.play || match.celebration || fans.sparks.length || fans.confetti.length) return byPower(45, 30, 20);
  const least = arrived(weather, TARGETS[mood]) ? 0 : SETTLING;
  if (weather.rain > 0.05 || downpour.flash > 0.01) return Math.max(least, byPower(40, 24, 15));
  // A camera flash that is visible when the loop stops would stay on the screen until the next play.
  return Math.max(least, (mood === 'sun' && crowd) || fans.flashes.length ? byPower(12, 8, 8) : 0);
}
