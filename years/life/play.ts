/** Plays a life on a device, and holds what the app says against the truth after every visit. */
import { Device } from '../device/device';
import { type Life, LONGEST_BACK } from '../person/life';
import { Person } from '../person/person';
import { dayOf } from '../truth/days';
import { Ledger } from '../truth/ledger';
import { Market } from '../truth/market';
import { EXCHANGERS, spoils, troubled } from '../world/troubles';
import { World } from '../world/world';
import { Chance } from './chance';
import { Clock } from './clock';
import { Comparer, type Difference } from './compare';
import { livesBy } from './outer-time';
import { Unknown } from './unknown';
import type { Measure } from './waiting';

const DAY = 86_400_000;

export interface Played {
  difference: Difference | null;
  /** How many there were until then. */
  visits: number;
  /** What happened, in words. */
  story: string[];
}

export async function play(life: Life, measure: Measure): Promise<Played> {
  const clock = new Clock(life.visits[0]?.at ?? 0);
  const wakeUp = livesBy(clock);
  try {
    return await lived(life, measure, clock);
  } finally {
    wakeUp();
  }
}

async function lived(life: Life, measure: Measure, clock: Clock): Promise<Played> {
  const { next } = new Chance(life.seed);
  const { network } = new World(clock, clock.now - (LONGEST_BACK + 5) * DAY);
  const device = new Device({
    clock,
    network: troubled(network, life.troubles, () => clock.now),
    chance: next,
    zone: life.zone,
  });
  const truth = new Ledger();
  const market = new Market(() => clock.now);
  const person = new Person(device, truth, life.assets, market);
  const unknown = new Unknown();
  const comparer = new Comparer(measure, unknown);
  const story: string[] = [];
  await device.look();
  device.app.watchNothing();
  await clock.pass(2000);

  for (const [place, { at, acts, seconds, sleeps, zone }] of life.visits.entries()) {
    await clock.pass(Math.max(0, at - clock.now));
    if (zone) device.zone = zone;
    await device.look();
    await clock.pass(10_000);
    market.look(device.zone, !life.troubles.some((trouble) => spoils(trouble, clock.now, EXCHANGERS)));
    story.push(`${new Date(clock.now).toString().slice(0, 21)}`);
    for (const act of acts) {
      story.push(`  ${await person.act(act)}`);
      await clock.pass(5000);
    }
    await clock.pass(seconds * 1000);
    const { engine, app } = device.app.QZ;
    if (!engine) throw new Error('The app has no diary');
    const days = truth.days(dayOf(clock.now), market);
    unknown.now = clock.now;
    unknown.answered = !life.troubles.some(({ from, to }) => from < clock.now && to > at);
    const difference = comparer.first(engine, app?.live ?? null, days);
    if (difference) return { difference, visits: place + 1, story };
    if (sleeps) await device.sleep();
    else device.close();
    await clock.pass(1000);
  }
  return { difference: null, visits: life.visits.length, story };
}
