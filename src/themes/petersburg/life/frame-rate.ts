/** Chooses the frame rate by the fastest movement that the city shows at the moment. */
import { isRiverView } from '../walls';
import type { CityPlace, CityLife } from './world';

export interface CityMovement {
  /** Whether one wallpaper is fading into another. */
  fading: boolean;
  /** Whether the weather is still changing toward that of the mood. */
  turning: boolean;
  canal: boolean;
  lit: number;
}

export function getCityFrameRate(
  world: CityLife,
  { wall, power }: CityPlace,
  { fading, turning, canal, lit }: CityMovement,
): number {
  const { cur, bridge } = world;
  const bridgeMoves = wall === 'bridge' && bridge !== null && bridge % 1 !== 0;
  const needs: [holds: boolean, soft: number, normal: number, max: number][] = [
    [fading, 40, 40, 40],
    [world.sparks.length > 0 || world.flash > 0, 20, 24, 40],
    [cur.rain > 0.05, 16, 20, 40],
    [turning || bridgeMoves || world.gulls.length > 0 || world.smoke !== null, 12, 15, 30],
    [world.ship !== null, 0, 15, 30],
    [world.tram !== null || wall === 'nevsky', 0, 12, 24],
    [canal, 0, 8, 16],
    [isRiverView(wall) && (lit > 0.4 || cur.gold > 0.5), 0, 6, 16],
    [cur.cloud > 0.05 || cur.flood > 0.05, 0, 6, 15],
  ];
  const [, soft = 0, normal = 0, max = 15] = needs.find(([holds]) => holds) ?? [];
  return power >= 1.5 ? max : power > 0 ? normal : soft;
}
