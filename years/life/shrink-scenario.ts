/**
 * Shortens a scenario in which the app shows a wrong figure: leaves out visits and actions as long as the same figure
 * stays wrong.
 */
import type { Scenario, Visit } from '../user/scenario';
import { playScenario, type ScenarioResult } from './play-scenario';

/**
 * Returns a part of the list with which the failure still occurs. Tries to leave out halves of the list, then quarters
 * and so on down to single items.
 */
async function findSmallestSubset<One>(
  all: readonly One[],
  stillFails: (left: readonly One[]) => Promise<boolean>,
): Promise<readonly One[]> {
  let left = all;
  for (let size = Math.ceil(all.length / 2); size >= 1; size = size === 1 ? 0 : Math.ceil(size / 2)) {
    for (let at = 0; at < left.length;) {
      const without = left.toSpliced(at, size);
      if (await stillFails(without)) left = without;
      else at += size;
    }
  }
  return left;
}

export async function shrinkScenario(
  scenario: Scenario,
  first: ScenarioResult,
  seconds: number,
): Promise<ScenarioResult> {
  const until = performance.now() + seconds * 1000;
  let shortest = first;
  const stillFails = async (visits: readonly Visit[]): Promise<boolean> => {
    if (visits.length === 0 || performance.now() > until) return false;
    const played = await playScenario({ ...scenario, visits });
    if (played.difference?.figure !== first.difference?.figure) return false;
    shortest = played;
    return true;
  };
  const visits = await findSmallestSubset(scenario.visits.slice(0, first.visits), stillFails);
  const acts = visits.flatMap((visit) => visit.acts);
  await findSmallestSubset(acts, (left) =>
    stillFails(visits.map((visit) => ({ ...visit, acts: visit.acts.filter((act) => left.includes(act)) }))),
  );
  return shortest;
}
