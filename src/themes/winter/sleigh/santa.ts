/** Decides when Santa appears: soon after the mood has become "gold", and again from time to time while it stays so. */
import { T } from '../../../foundation/i18n';
import type { Air } from '../../sky/air';
import type { CanvasContext } from '../../stage/canvas';
import { randomBetween } from '../../stage/random';
import { drawSleigh, getGallop, type Gallop } from './draw';
import { createFlight, stepFlight, stepGifts, tapSleigh, type Flight, type FlightTrail } from './flight';
import { toast } from '../../../foundation/ui/toasts';

export function createSanta(air: Air, wake: FlightTrail, stats: { santas: number; gifts: number }) {
  let visit: { flight: Flight; frames: Gallop } | null = null;

  function counting<Result>(work: () => Result): Result {
    const before = wake.gifts.length;
    const result = work();
    stats.gifts += wake.gifts.length - before;
    return result;
  }

  const santa = {
    /** The moment of the next flight; 0 when none is planned. */
    next: 0,
    flying: (): boolean => visit !== null,

    setOff(now: number): void {
      if (!air.width) return;
      const frames = getGallop();
      visit = { frames, flight: createFlight(air, frames.width, now) };
      stats.santas++;
    },

    vanish(): void {
      visit = null;
    },

    step(dt: number, now: number, welcome: boolean): void {
      stepGifts(wake, air.random, dt);
      const flight = visit?.flight;
      if (flight) {
        if (!counting(() => stepFlight(flight, wake, air.random, now))) visit = null;
      } else if (welcome && air.weatherOn && !air.splash && santa.next && now >= santa.next) {
        santa.setOff(now);
        santa.next = now + randomBetween(air.random, 28_000, 55_000) / Math.sqrt(air.animationFactor);
      }
    },

    /**
     * Throws gifts and shows a greeting if this is the first tap that hits the flying sleigh. Returns whether it is.
     */
    tap(x: number, y: number, now: number): boolean {
      const flight = visit?.flight;
      if (!flight || !counting(() => tapSleigh(flight, wake, air.random, [x, y], now))) return false;
      toast(T('Хо-хо-хо! С наступающим!'), 'ok', 2400);
      return true;
    },

    draw(pen: CanvasContext, night: number, now: number): void {
      if (visit) drawSleigh(pen, visit.flight, visit.frames, night, now);
    },
  };
  return santa;
}
