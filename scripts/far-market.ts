/**
 * The made-up market in a process of its own, some way off as the exchanges are: what it makes up must not count as the
 * server's work. This file is also what that process runs.
 */
import { fork } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Source, SourceAnswer, SourceRequest } from '../server/outside/source';

const SELF = fileURLToPath(import.meta.url);
const AWAY_MS = 100;
/** As long as an exchange's list of all that it trades. */
const LONG_LIST = Buffer.alloc(4e6, '[1,2],');

export function farMarket(): Source {
  const market = fork(SELF, { execArgv: ['--import', 'tsx'], serialization: 'advanced' });
  const open = new Map<number, (answer: SourceAnswer) => void>();
  market.on('message', ([number, answer]: [number, SourceAnswer]) => {
    open.get(number)?.(answer);
    open.delete(number);
  });
  let asked = 0;
  return async (request) => {
    await sleep(AWAY_MS);
    if (request.url.includes('/exchangeInfo?long='))
      return { status: 200, type: 'application/json', body: Buffer.from(LONG_LIST) };
    const number = asked++;
    market.send([number, request]);
    return new Promise((answered) => open.set(number, answered));
  };
}

if (process.argv[1] === SELF) {
  const { simulatedMarket } = await import('../server/simulated');
  const market = simulatedMarket();
  process.on('disconnect', () => process.exit());
  process.on('message', async ([number, request]: [number, SourceRequest]) => {
    process.send?.([number, await market(request)]);
  });
}
