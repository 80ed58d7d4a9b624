/** Runs a scenario and compares the app with the reference ledger after every visit. */
import { Device } from '../device/device';
import { MAX_DAYS_BACK } from '../user/actions';
import type { Scenario, Visit } from '../user/scenario';
import { importOldDiary } from '../user/old-diary';
import { SimulatedUser } from '../user/simulated-user';
import type { UserPortfolios, PortfolioKey } from '../user/user-portfolios';
import { hasMissingSplit, applySplits } from '../user/splits';
import { AlertsAndOrders } from '../user/alerts-and-orders';
import { dayOf, endOf } from '../reference/days';
import { ReferenceMarket } from '../reference/reference-market';
import { AccountServer } from '../world/account-server';
import { ExchangeAccount } from '../world/exchange-account';
import { DISPLAY_CURRENCIES } from '../world/currencies';
import { hasNoFailures, areCurrentPricesWrong, withSourceFailures } from '../world/source-failures';
import { SimulatedInternet } from '../world/simulated-internet';
import { SeededRandom } from './seeded-random';
import { checkFiguresAreStable } from './checks/stable-figures';
import { compareDevices } from './checks/compare-devices';
import { checkOfflineStartAfterSplit } from './checks/offline-start';
import { checkChangeAtStart } from './checks/change-at-start';
import { checkCategoryPlans } from './checks/plans';
import { SimulatedClock } from './simulated-clock';
import { DiaryComparer, type Difference } from './diary-comparer';
import { UserDevices } from './user-devices';
import { simulateProcessTime } from './process-time';
import { UnknownFigures } from './unknown-figures';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
/** How long the app may take to notice a new day, which happens at its next request for prices. */
const NEW_DAY_MS = 30_000;
/** How long the app may show "—" instead of today's change while it looks up yesterday's closing prices. */
const MAX_CLOSING_MS = 90_000;
/**
 * The allowed number of uploads while the devices synchronise for half a minute. More uploads mean that two devices
 * keep correcting each other.
 */
const MAX_UPLOADS = 8;
/**
 * The allowed error of today's change in dollars right after midnight, as a share of the portfolio's value. It is small
 * because today's change is still close to zero.
 */
const AFTER_MIDNIGHT_TOLERANCE = 0.001;

export interface ScenarioResult {
  difference: Difference | null;
  /** The number of visits up to the first difference, or of all visits if there is no difference. */
  visits: number;
  /** What happened, one line for each event. */
  story: string[];
}

export async function playScenario(scenario: Scenario): Promise<ScenarioResult> {
  // The server's modules are loaded before time and random numbers are replaced, because they may store the original
  // functions.
  if (scenario.devices > 1) await import('../../server/app');
  const clock = new SimulatedClock(scenario.visits[0]?.at ?? 0);
  const restoreProcess = simulateProcessTime(clock, scenario.seed);
  let accounts: AccountServer | null = null;
  try {
    if (scenario.devices > 1) accounts = await AccountServer.open();
    return await playVisits(scenario, clock, accounts);
  } finally {
    await accounts?.close();
    restoreProcess();
  }
}

function describeDevices({ device, both, offline, alone }: Visit): string {
  return `, ${both ? 'both devices' : device === 0 ? 'the phone' : 'the laptop'}${offline ? ' without a connection' : alone ? ' without the account' : ''}`;
}

/** Returns an additional visit, one hour after the given one, in which both devices synchronise. */
function createFinalVisit({ at }: Visit): Visit {
  return { at: at + HOUR_MS, seconds: 90, acts: [], sleeps: false, device: 0, both: true };
}

async function playVisits(
  scenario: Scenario,
  clock: SimulatedClock,
  accounts: AccountServer | null,
): Promise<ScenarioResult> {
  const now = (): number => clock.now;
  const { network } = new SimulatedInternet(clock, clock.now - (MAX_DAYS_BACK + 5) * DAY_MS, accounts);
  const exchange = scenario.linked
    ? new ExchangeAccount(scenario.seed, scenario.assets, now, clock.now - 20 * DAY_MS)
    : null;
  const owned = {
    network: withSourceFailures(network, scenario.troubles, now),
    zone: scenario.zone,
    exchange: exchange?.sendRequest,
  };
  const market = new ReferenceMarket(
    now,
    scenario.roubles,
    () => !hasNoFailures(scenario.troubles, now() - HOUR_MS, now(), 'yahoo'),
  );
  const devicesOfUser = new UserDevices(clock, scenario, owned, (device) => market.addExchangerQuote(device));
  // Where two devices begin with separate diaries, one of the two has the exchange account.
  const isLater = scenario.meet === 'strangers' && accounts !== null && new SeededRandom(scenario.seed + 0.69).is(0.5);
  const begun = (isFirst: boolean) => {
    const person = new SimulatedUser(scenario, market, now, isFirst === isLater ? null : exchange);
    return { person, portfolios: person.portfolios, waits: new AlertsAndOrders(scenario, now, market) };
  };
  const first = begun(true);
  let diary = first;
  const unknown = new UnknownFigures();
  const comparer = new DiaryComparer(unknown);
  const story: string[] = [];
  const chance = new SeededRandom(scenario.seed + 0.7).next;
  const money = new SeededRandom(scenario.seed + 0.9).pick(DISPLAY_CURRENCIES);
  const compareWithReference = async (device: Device, looksAt: readonly PortfolioKey[]): Promise<Difference | null> => {
    const { portfolios } = diary;
    for (const which of looksAt) {
      const day = dayOf(clock.now);
      if (!(await portfolios.open(device, which)))
        return { day, figure: `the portfolio ${which}`, app: 'missing', truth: 'there' };
      // The random choice depends only on the day, so that a shortened scenario makes the same one.
      if (new SeededRandom(Date.parse(day) + 0.5).is(0.2) && !device.app.getPortfolioChart('USD'))
        await clock.advanceUntilDone(device.app.loadPortfolioChart());
      if (dayOf(clock.now - NEW_DAY_MS) !== dayOf(clock.now)) await clock.advance(NEW_DAY_MS);
      // A portfolio that was just opened first closes its days, and the app waits once for a bank that doesn't respond.
      const isReady = device.app.getOverview('USD')?.day !== null && device.app.hasAllExchangeRates();
      if (unknown.hasEverySourceAnswered && !isReady) await clock.advance(MAX_CLOSING_MS);
      unknown.portfolio = String(which);
      const splits = which === 0 || which === 1 ? applySplits(device, portfolios.own[which]) : null;
      const lost =
        splits?.putIn && unknown.hasEverySourceAnswered
          ? await checkOfflineStartAfterSplit(device, new Device({ ...owned, clock, chance, zone: device.zone }))
          : null;
      if (lost) return lost;
      const [silent] = splits?.missed ?? [];
      if (silent && unknown.hasEverySourceAnswered)
        return { day, figure: `split of ${silent}`, app: 'silent', truth: 'known' };
      const difference =
        comparer.findFirstDifference(
          device.app,
          portfolios.getReferenceLedger(which).listDays(dayOf(clock.now), market),
        ) ?? (which === 0 || which === 1 ? checkCategoryPlans(device, portfolios.own[which], day) : null);
      if (difference) return { ...difference, figure: `${difference.figure}${which ? ` of ${which}` : ''}` };
    }
    return null;
  };
  /**
   * Lets each of the times in `waits` pass and then checks today's change, for example while the app starts. Scenarios
   * with several devices or an exchange account aren't checked. The check is also skipped while the app may lack data,
   * for example without a connection, after a failure of a data source or right after midnight.
   */
  const checkWhileStarting = async (
    [device]: readonly Device[],
    portfolios: UserPortfolios,
    waits: readonly number[] = [1000, 4000, 5000],
    near?: number,
  ): Promise<Difference | null> => {
    let found: Difference | null = null;
    for (const ms of waits) {
      await clock.advance(ms);
      const isQuietNow =
        dayOf(clock.now - NEW_DAY_MS) === dayOf(clock.now) &&
        hasNoFailures(scenario.troubles, clock.now - HOUR_MS, clock.now);
      const isClear = device?.online && !accounts && !exchange && isQuietNow;
      if (!isClear || portfolios.own.some((own) => hasMissingSplit(own, clock.now))) continue;
      const days = portfolios.getReferenceLedger(portfolios.getOpenKey(device)).listDays(dayOf(clock.now), market);
      // The tolerance `near` is used only for dollars, because a cached ruble rate of the exchangers may be up to 25
      // minutes old.
      for (const cur of ['USD', 'RUB'])
        found ??= checkChangeAtStart(device.app, days, cur, cur === 'USD' ? near : undefined);
    }
    return found;
  };
  const devices = await devicesOfUser.startDevices(accounts);
  market.recordVisit(devices);
  if (scenario.old && devices[0]) await importOldDiary(devices[0], first.portfolios.own[0], dayOf(clock.now));

  const visits = accounts ? [...scenario.visits, ...scenario.visits.slice(-1).map(createFinalVisit)] : scenario.visits;
  for (const [place, planned] of visits.entries()) {
    const visit = devicesOfUser.adaptEarlyVisit(planned, place);
    await clock.advance(Math.max(0, visit.at - clock.now));
    if (await devicesOfUser.startSeparateDevice(place)) diary = begun(false);
    const { person, portfolios, waits } = diary;
    exchange?.simulateOwner();
    const taken = await devicesOfUser.openForVisit(visit);
    market.recordVisit(taken);
    const early = await checkWhileStarting(taken, portfolios);
    if (early) return { difference: early, visits: place + 1, story };
    if (accounts) await devicesOfUser.signInAgain(taken, accounts);
    story.push(`${new Date(clock.now).toString().slice(0, 21)}${accounts ? describeDevices(visit) : ''}`);
    if (new SeededRandom(visit.at / HOUR_MS + 0.5).is(0.2)) taken[0]?.app.addDisplayCurrency(money);
    const [own] = taken;
    if (visit.roubles && own && devicesOfUser.canEdit(own)) {
      own.app.setRubleRateSource(visit.roubles);
      market.setRubleRateSource(visit.roubles);
      devicesOfUser.markEdited(own);
      story.push(`  counts roubles by ${visit.roubles}`);
    }
    for (const [turn, act] of visit.acts.entries()) {
      const device = taken[turn % taken.length] as Device;
      const knows = areCurrentPricesWrong(scenario.troubles, clock.now) ? { ...act, priced: true } : act;
      story.push(`  ${await person.perform(knows, device, devicesOfUser.canEdit(device))}`);
      devicesOfUser.markEdited(device);
      await clock.advance(5000);
    }
    const waited = own && (await waits.performRandomAction(own, devicesOfUser.canEdit(own)));
    if (waited) devicesOfUser.markEdited(own);
    if (waited) story.push(waited);
    await clock.advance(visit.seconds * 1000);
    unknown.now = clock.now;
    unknown.hasEverySourceAnswered = hasNoFailures(scenario.troubles, visit.at, clock.now);
    const sent = accounts?.uploads ?? 0;
    const together = await devicesOfUser.waitForSync(taken);
    const uploads = (accounts?.uploads ?? 0) - sent;
    if (uploads > MAX_UPLOADS) {
      const difference = { day: dayOf(clock.now), figure: 'uploads of a diary at rest', app: uploads, truth: 'a few' };
      return { difference, visits: place + 1, story };
    }
    const [complaint] = taken.flatMap(({ loggedProblems: said }) => said);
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
    const isBrief = portfolios.listKeys().length > 1 && new SeededRandom(visit.at / HOUR_MS + 0.3).is(0.5);
    const looksAt = isBrief ? [visit.leaves ?? 0] : portfolios.listKeys();
    for (const device of together) portfolios.recordReading(device);
    for (const device of together) {
      // Another version of the app isn't checked, because it may lack the necessary functions, and its own faults
      // aren't the subject.
      const difference = device.hasOtherVersion
        ? null
        : (waits.findFirstDifference(device) ?? (await compareWithReference(device, looksAt)));
      if (difference) return { difference, visits: place + 1, story };
      await portfolios.open(device, visit.leaves ?? 0);
      if (device.hasOtherVersion) continue;
      const lost =
        new SeededRandom(visit.at / HOUR_MS).is(0.1) &&
        (await checkFiguresAreStable(device, new Device({ ...owned, clock, chance, zone: device.zone })));
      if (lost) return { difference: lost, visits: place + 1, story };
    }
    const apart = compareDevices(together);
    if (apart) return { difference: apart, visits: place + 1, story };
    if (visit.stays) {
      await clock.advance(endOf(dayOf(clock.now)) - clock.now);
      market.recordVisit(taken);
      const late = await checkWhileStarting(
        taken,
        portfolios,
        [NEW_DAY_MS + 5000, 30_000, 300_000],
        AFTER_MIDNIGHT_TOLERANCE,
      );
      if (late) return { difference: late, visits: place + 1, story };
    }
    await devicesOfUser.closeAfterVisit(taken, visit.sleeps);
    const met = await devicesOfUser.connectAfterVisit(place, accounts);
    if (met) {
      const [gone, left] = met.left ? [first, diary] : [diary, first];
      const lost = gone.portfolios.own.flatMap(({ done }) => done).find(({ id }) => !met.aside.includes(id));
      const figure = `the entry of ${lost?.typed.d ?? ''}`;
      if (lost)
        return { difference: { day: dayOf(now()), figure, app: 'lost', truth: 'put aside' }, visits: place + 1, story };
      story.push(`  keeps what was on the ${met.left ? 'laptop' : 'phone'}`);
      diary = left;
      market.recordVisit(devicesOfUser.devices);
    }
    await clock.advance(1000);
  }
  return { difference: null, visits: scenario.visits.length, story };
}
