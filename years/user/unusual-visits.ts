/** Visits that begin without a connection, and visits that last over midnight. */
import { SeededRandom } from '../life/seeded-random';
import { listMidnights } from '../reference/days';
import type { Scenario } from './scenario';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/**
 * In some scenarios, lets many visits begin without a network connection, which comes back seconds or minutes later.
 */
export function withLateConnections(scenario: Scenario): Scenario {
  const random = new SeededRandom(scenario.seed + 0.85);
  if (!random.is(0.3)) return scenario;
  const visits = scenario.visits.map((visit) =>
    random.is(0.4) ? { ...visit, lineAfter: random.pick([4, 15, 40, 150, 600]) } : visit,
  );
  return { ...scenario, visits };
}

/**
 * In some scenarios, moves many visits to the last hour before midnight and keeps the app open until after midnight.
 */
export function withVisitsOverMidnight(scenario: Scenario): Scenario {
  const random = new SeededRandom(scenario.seed + 0.87);
  if (!random.is(0.2)) return scenario;
  let { zone } = scenario;
  let last = 0;
  const visits = scenario.visits.map((visit) => {
    zone = visit.zone ?? zone;
    const day = new Date(visit.at).toISOString().slice(0, 10);
    const [midnight = 0] = listMidnights(day, [zone]);
    const at = midnight - random.integer(6, 50) * MINUTE;
    const stays = random.is(0.4) && at > last + HOUR;
    last = Math.max(stays ? at : visit.at, last + HOUR);
    return { ...visit, at: last, ...(stays && { stays }) };
  });
  return { ...scenario, visits };
}
