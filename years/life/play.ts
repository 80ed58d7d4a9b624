/** Runs a scenario and compares the app with the reference ledger after every visit. */
import { Device } from '../device/device';
import { LONGEST_BACK } from '../person/acts';
import type { Life, Visit } from '../person/life';
import { takeUpOldDiary } from '../person/old-diary';
import { Person } from '../person/person';
import type { Portfolios, Shown } from '../person/portfolios';
import { awaitsSplit, putSplitsRight } from '../person/splits';
import { Waits } from '../person/waits';
import { dayOf, endOf } from '../truth/days';
import { Market } from '../truth/market';
import { Accounts } from '../world/accounts';
import { ExchangeAccount } from '../world/exchange';
import { MONEYS } from '../world/currencies';
import { isQuiet, misleads, troubled } from '../world/troubles';
import { World } from '../world/world';
import { SeededRandom } from './seeded-random';
import { lasting } from './checks/lasting';
import { alike } from './checks/alike';
import { bareStart } from './checks/bare-start';
import { glance } from './checks/glance';
import { plans } from './checks/plans';
import { Clock } from './clock';
import { Comparer, type Difference } from './compare';
import { Household } from './household';
import { livesBy } from './outer-time';
import { UnknownFigures } from './unknown';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** The app notices a new day at its next request for prices. */
const NEW_DAY_MS = 30_000;
/** "—" stands in the place of today's change for no longer than this. */
const CLOSES_MS = 90_000;
/** Two devices that keep correcting each other upload more copies than this in half a minute. */
const MOST_UPLOADS = 8;
/** The allowed difference right after midnight, when today's change is still close to zero. */
const EXACTLY = 0.001;

export interface Played {
  difference: Difference | null;
  /** The number of visits until the first difference. */
  visits: number;
  /** What happened, one line for each event. */
  story: string[];
}

export async function play(scenario: Life): Promise<Played> {
  // Loaded before time and random numbers are replaced, because modules may store the originals.
  if (scenario.devices > 1) await import('../../server/app');
  const clock = new Clock(scenario.visits[0]?.at ?? 0);
  const restoreProcess = livesBy(clock, scenario.seed);
  let accounts: Accounts | null = null;
  try {
    if (scenario.devices > 1) accounts = await Accounts.open();
    return await lived(scenario, clock, accounts);
  } finally {
    await accounts?.close();
    restoreProcess();
  }
}

function placeOf({ device, both, offline, alone }: Visit): string {
  return `, ${both ? 'both devices' : device === 0 ? 'the phone' : 'the laptop'}${offline ? ' without a connection' : alone ? ' without the account' : ''}`;
}

/** A last visit in which both devices synchronise. */
function lastVisit({ at }: Visit): Visit {
  return { at: at + HOUR, seconds: 90, acts: [], sleeps: false, device: 0, both: true };
}

async function lived(scenario: Life, clock: Clock, accounts: Accounts | null): Promise<Played> {
  const now = (): number => clock.now;
  const { network } = new World(clock, clock.now - (LONGEST_BACK + 5) * DAY, accounts);
  const exchange = scenario.linked
    ? new ExchangeAccount(scenario.seed, scenario.assets, now, clock.now - 20 * DAY)
    : null;
  const owned = { network: troubled(network, scenario.troubles, now), zone: scenario.zone, exchange: exchange?.ask };
  const market = new Market(now, scenario.roubles, () => !isQuiet(scenario.troubles, now() - HOUR, now(), 'yahoo'));
  const devicesOfUser = new Household(clock, scenario, owned, (device) => market.hear(device));
  // Where two devices begin with separate diaries, one of the two has the exchange account.
  const isLater = scenario.meet === 'strangers' && accounts !== null && new SeededRandom(scenario.seed + 0.69).is(0.5);
  const begun = (isFirst: boolean) => {
    const person = new Person(scenario, market, now, isFirst === isLater ? null : exchange);
    return { person, portfolios: person.portfolios, waits: new Waits(scenario, now, market) };
  };
  const first = begun(true);
  let diary = first;
  const unknown = new UnknownFigures();
  const comparer = new Comparer(unknown);
  const story: string[] = [];
  const chance = new SeededRandom(scenario.seed + 0.7).next;
  const money = new SeededRandom(scenario.seed + 0.9).of(MONEYS);
  const compareWithReference = async (device: Device, looksAt: readonly Shown[]): Promise<Difference | null> => {
    const { portfolios } = diary;
    for (const which of looksAt) {
      const day = dayOf(clock.now);
      if (!(await portfolios.open(device, which)))
        return { day, figure: `the portfolio ${which}`, app: 'missing', truth: 'there' };
      // The choice depends on the day, so that a shortened scenario makes the same one.
      if (new SeededRandom(Date.parse(day) + 0.5).is(0.2) && !device.app.chart('USD'))
        await clock.during(device.app.drawChart());
      if (dayOf(clock.now - NEW_DAY_MS) !== dayOf(clock.now)) await clock.pass(NEW_DAY_MS);
      // A portfolio that was just opened first closes its days. The app waits once for a bank that doesn't answer.
      const isReady = device.app.overview('USD')?.day !== null && device.app.knowsMoney();
      if (unknown.answered && !isReady) await clock.pass(CLOSES_MS);
      unknown.of = String(which);
      const splits = which === 0 || which === 1 ? putSplitsRight(device, portfolios.own[which]) : null;
      const lost =
        splits?.putIn && unknown.answered
          ? await bareStart(device, new Device({ ...owned, clock, chance, zone: device.zone }))
          : null;
      if (lost) return lost;
      const [silent] = splits?.missed ?? [];
      if (silent && unknown.answered) return { day, figure: `split of ${silent}`, app: 'silent', truth: 'known' };
      const difference =
        comparer.first(device.app, portfolios.truth(which).days(dayOf(clock.now), market)) ??
        (which === 0 || which === 1 ? plans(device, portfolios.own[which], day) : null);
      if (difference) return { ...difference, figure: `${difference.figure}${which ? ` of ${which}` : ''}` };
    }
    return null;
  };
  /** Checks today's change while the app starts or wakes up. Only for a single device without an exchange account. */
  const checkWhileStarting = async (
    [device]: readonly Device[],
    portfolios: Portfolios,
    waits: readonly number[] = [1000, 4000, 5000],
    near?: number,
  ): Promise<Difference | null> => {
    let found: Difference | null = null;
    for (const ms of waits) {
      await clock.pass(ms);
      const isQuietNow =
        dayOf(clock.now - NEW_DAY_MS) === dayOf(clock.now) && isQuiet(scenario.troubles, clock.now - HOUR, clock.now);
      const isClear = device?.online && !accounts && !exchange && isQuietNow;
      if (!isClear || portfolios.own.some((own) => awaitsSplit(own, clock.now))) continue;
      const days = portfolios.truth(portfolios.shown(device)).days(dayOf(clock.now), market);
      // Ruble rates of exchangers are cached for longer, so this tolerance doesn't fit them.
      for (const cur of ['USD', 'RUB']) found ??= glance(device.app, days, cur, cur === 'USD' ? near : undefined);
    }
    return found;
  };
  const devices = await devicesOfUser.begin(accounts);
  market.look(devices);
  if (scenario.old && devices[0]) await takeUpOldDiary(devices[0], first.portfolios.own[0], dayOf(clock.now));

  const visits = accounts ? [...scenario.visits, ...scenario.visits.slice(-1).map(lastVisit)] : scenario.visits;
  for (const [place, planned] of visits.entries()) {
    const visit = devicesOfUser.early(planned, place);
    await clock.pass(Math.max(0, visit.at - clock.now));
    if (await devicesOfUser.beginStranger(place)) diary = begun(false);
    const { person, portfolios, waits } = diary;
    exchange?.live();
    const taken = await devicesOfUser.take(visit);
    market.look(taken);
    const early = await checkWhileStarting(taken, portfolios);
    if (early) return { difference: early, visits: place + 1, story };
    if (accounts) await devicesOfUser.signInAgain(taken, accounts);
    story.push(`${new Date(clock.now).toString().slice(0, 21)}${accounts ? placeOf(visit) : ''}`);
    if (new SeededRandom(visit.at / HOUR + 0.5).is(0.2)) taken[0]?.app.countIn(money);
    const [own] = taken;
    if (visit.roubles && own && devicesOfUser.mayChange(own)) {
      own.app.countRoublesBy(visit.roubles);
      market.countRoublesBy(visit.roubles);
      devicesOfUser.acted(own);
      story.push(`  counts roubles by ${visit.roubles}`);
    }
    for (const [turn, act] of visit.acts.entries()) {
      const device = taken[turn % taken.length] as Device;
      const knows = misleads(scenario.troubles, clock.now) ? { ...act, priced: true } : act;
      story.push(`  ${await person.act(knows, device, devicesOfUser.mayChange(device))}`);
      devicesOfUser.acted(device);
      await clock.pass(5000);
    }
    const waited = own && (await waits.act(own, devicesOfUser.mayChange(own)));
    if (waited) devicesOfUser.acted(own);
    if (waited) story.push(waited);
    await clock.pass(visit.seconds * 1000);
    unknown.now = clock.now;
    unknown.answered = isQuiet(scenario.troubles, visit.at, clock.now);
    const sent = accounts?.uploads ?? 0;
    const together = await devicesOfUser.settle(taken);
    const uploads = (accounts?.uploads ?? 0) - sent;
    if (uploads > MOST_UPLOADS) {
      const difference = { day: dayOf(clock.now), figure: 'uploads of a diary at rest', app: uploads, truth: 'a few' };
      return { difference, visits: place + 1, story };
    }
    const [complaint] = taken.flatMap(({ said }) => said);
    if (complaint) {
      const difference = {
        day: dayOf(clock.now),
        figure: 'what the app complains of',
        app: complaint,
        truth: 'nothing',
      };
      return { difference, visits: place + 1, story };
    }
    // A user doesn't open every portfolio at every visit.
    const isBrief = portfolios.all().length > 1 && new SeededRandom(visit.at / HOUR + 0.3).is(0.5);
    const looksAt = isBrief ? [visit.leaves ?? 0] : portfolios.all();
    for (const device of together) {
      // Another version of the app may lack these functions, and its own faults aren't the subject.
      const difference = device.isOther ? null : (waits.first(device) ?? (await compareWithReference(device, looksAt)));
      if (difference) return { difference, visits: place + 1, story };
      await portfolios.open(device, visit.leaves ?? 0);
      if (device.isOther) continue;
      const lost =
        new SeededRandom(visit.at / HOUR).is(0.1) &&
        (await lasting(device, new Device({ ...owned, clock, chance, zone: device.zone })));
      if (lost) return { difference: lost, visits: place + 1, story };
    }
    const apart = alike(together);
    if (apart) return { difference: apart, visits: place + 1, story };
    if (visit.stays) {
      await clock.pass(endOf(dayOf(clock.now)) - clock.now);
      market.look(taken);
      const late = await checkWhileStarting(taken, portfolios, [NEW_DAY_MS + 5000, 30_000, 300_000], EXACTLY);
      if (late) return { difference: late, visits: place + 1, story };
    }
    await devicesOfUser.leave(taken, visit.sleeps);
    const met = await devicesOfUser.meetAfter(place, accounts);
    if (met) {
      const [gone, left] = met.left ? [first, diary] : [diary, first];
      const lost = gone.portfolios.own.flatMap(({ done }) => done).find(({ id }) => !met.aside.includes(id));
      const figure = `the entry of ${lost?.typed.d ?? ''}`;
      if (lost)
        return { difference: { day: dayOf(now()), figure, app: 'lost', truth: 'put aside' }, visits: place + 1, story };
      story.push(`  keeps what was on the ${met.left ? 'laptop' : 'phone'}`);
      diary = left;
      market.look(devicesOfUser.devices);
    }
    await clock.pass(1000);
  }
  return { difference: null, visits: scenario.visits.length, story };
}
