/** All paths of accounts, sessions and cloud copies, and the periodic cleaning of their data. */
import type { FastifyPluginAsync } from 'fastify';
import { MINUTE } from '../../src/foundation/time/durations';
import { clientAddressOf } from '../requests/kit/client-info';
import { runEvery } from '../periodic-jobs';
import { truncateJournal, retryTruncateJournal } from '../database/prepared';
import { cloudCopyRoutes } from '../copy';
import { oauthRoutes } from '../providers';
import { getOfferedProviders } from '../providers/oauth-client';
import { sessionRoutes } from '../sessions';
import { RateLimiter } from '../requests/kit/rate-limiter';
import type { AccountServices } from './services';
import { accountChangeRoutes } from './routes/account-changes';
import { reset } from './routes/password-reset';
import { findKnownDeviceKey, preloginRoutes, signInRoutes } from './routes/sign-in';
import { signUpRoutes } from './routes/sign-up';
import { DELETION_GRACE_DAYS } from './account-store';

/**
 * How many sign-in requests are allowed per minute, for a trusted device and for a network address. A complete sign-in
 * takes eight requests, and several users may share an address.
 */
const KNOCKS = { ofDevice: 60, ofAddress: 240 };

export function getAccountFeatures({ settings }: AccountServices) {
  const oauth = getOfferedProviders(settings);
  return {
    totp: true,
    accountGrace: DELETION_GRACE_DAYS,
    oauth: Object.values(oauth).includes(true) ? oauth : null,
    lettersStay: !settings.smtp,
  };
}

export function accountRoutes(office: AccountServices): FastifyPluginAsync {
  const { db, accounts, sessions, codes, copies, kept, ownerLetters, settings } = office;
  const knocks = (most: number) => new RateLimiter(settings.unlimited ? Infinity : most, MINUTE);
  const tidy = async () => {
    sessions.endUnused();
    codes.sweep();
    kept.sweep();
    const erased = await accounts.eraseExpired();
    await copies.clear();
    if (erased) truncateJournal(db);
    else retryTruncateJournal(db);
  };
  return async (api) => {
    await api.register(async (door) => {
      const [ofDevices, ofAddresses] = [knocks(KNOCKS.ofDevice), knocks(KNOCKS.ofAddress)];
      // A trusted device is counted separately, so that others behind the same address can't prevent its sign-in.
      door.addHook('preHandler', async ({ ip, body }) => {
        const known = findKnownDeviceKey(office, body);
        if (known) ofDevices.take(known);
        else ofAddresses.take(clientAddressOf(ip));
      });
      for (const way of [signUpRoutes, signInRoutes, reset, oauthRoutes]) await door.register(way(office));
    });
    for (const paths of [preloginRoutes, sessionRoutes, accountChangeRoutes, cloudCopyRoutes])
      await api.register(paths(office));

    api.addHook('onReady', async () => {
      // The journal may still contain deleted data if the server has crashed.
      truncateJournal(db);
      await tidy();
    });
    api.addHook('onClose', tidy);
    runEvery(api, MINUTE, tidy);
    api.addHook('onReady', async () => void ownerLetters.sendPending());
    runEvery(api, MINUTE, () => ownerLetters.sendPending());
  };
}
