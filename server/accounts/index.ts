/** The account and all that hangs on it. */
import type { FastifyPluginAsync } from 'fastify';
import { MINUTE } from '../../src/foundation/time/durations';
import { clientAddressOf } from '../requests/kit/caller';
import { runEvery } from '../periodic-jobs';
import { truncateJournal, retryTruncateJournal } from '../database/prepared';
import { cloudCopy } from '../copy';
import { providerPaths } from '../providers';
import { offered } from '../providers/providers';
import { sessionPaths } from '../sessions';
import { RateLimiter } from '../requests/kit/rate-limiter';
import type { AccountServices } from './services';
import { accountChangeRoutes } from './paths/changes';
import { reset } from './paths/reset';
import { knownDevice, salts, signIn } from './paths/sign-in';
import { signUp } from './paths/sign-up';
import { GRACE_DAYS } from './records';

/** In a minute. One sign-in with all its steps takes eight, and an office may begin together. */
const KNOCKS = { ofDevice: 60, ofAddress: 240 };

export function accountFeatures({ settings }: AccountServices) {
  const oauth = offered(settings);
  return {
    totp: true,
    accountGrace: GRACE_DAYS,
    oauth: Object.values(oauth).includes(true) ? oauth : null,
    lettersStay: !settings.smtp,
  };
}

export function accountPaths(office: AccountServices): FastifyPluginAsync {
  const { db, accounts, sessions, codes, copies, kept, ownerLetters, settings } = office;
  const knocks = (most: number) => new RateLimiter(settings.unlimited ? Infinity : most, MINUTE);
  const tidy = async () => {
    sessions.endUnused();
    codes.sweep();
    kept.sweep();
    const erased = await accounts.eraseDue();
    await copies.clear();
    if (erased) truncateJournal(db);
    else retryTruncateJournal(db);
  };
  return async (api) => {
    await api.register(async (door) => {
      const [ofDevices, ofAddresses] = [knocks(KNOCKS.ofDevice), knocks(KNOCKS.ofAddress)];
      // A device that the account knows gets in, whatever a neighbour behind its address does. Each time a letter tells of it.
      door.addHook('preHandler', async ({ ip, body }) => {
        const known = knownDevice(office, body);
        if (known) ofDevices.take(known);
        else ofAddresses.take(clientAddressOf(ip));
      });
      for (const way of [signUp, signIn, reset, providerPaths]) await door.register(way(office));
    });
    for (const paths of [salts, sessionPaths, accountChangeRoutes, cloudCopy]) await api.register(paths(office));

    api.addHook('onReady', async () => {
      // A server that was cut off has left its journal.
      truncateJournal(db);
      await tidy();
    });
    api.addHook('onClose', tidy);
    runEvery(api, MINUTE, tidy);
    api.addHook('onReady', async () => void ownerLetters.passOn());
    runEvery(api, MINUTE, () => ownerLetters.passOn());
  };
}
