/** The HTTP routes for accounts, sessions and cloud copies, and the regular deletion of expired data. */
import type { FastifyPluginAsync } from 'fastify';
import { MINUTE } from '../../src/foundation/time/durations';
import { getClientNetwork } from '../requests/kit/client-info';
import { runEvery } from '../periodic-jobs';
import { truncateWriteAheadLog, retryWriteAheadLogTruncation } from '../database/statement-cache';
import { cloudCopyRoutes } from '../cloud-copies';
import { oauthRoutes } from '../providers';
import { getOfferedOAuthProviders } from '../providers/oauth-client';
import { sessionRoutes } from '../sessions';
import { RateLimiter } from '../requests/kit/rate-limiter';
import type { AccountServices } from './services';
import { accountChangeRoutes } from './routes/account-changes';
import { passwordResetRoutes } from './routes/password-reset';
import { findKeyHashIfDeviceTrusted, passwordSaltRoutes, signInRoutes } from './routes/sign-in';
import { signUpAndEmailCodeRoutes } from './routes/sign-up';
import { DELETION_GRACE_DAYS } from './account-store';

/**
 * How many requests to sign in, sign up or reset a password are allowed per minute: for each trusted device, and for
 * all other devices behind one network address. A single sign-in can take several requests.
 */
const MAX_SIGN_IN_REQUESTS = { ofDevice: 60, ofAddress: 240 };

export function getSupportedAccountFeatures({ settings }: AccountServices) {
  const oauth = getOfferedOAuthProviders(settings);
  return {
    totp: true,
    accountGrace: DELETION_GRACE_DAYS,
    oauth: Object.values(oauth).includes(true) ? oauth : null,
    lettersStay: !settings.smtp,
  };
}

export function accountRoutes(services: AccountServices): FastifyPluginAsync {
  const { db, accounts, sessions, codes, cloudCopies, storedLimiters, securityNotices, settings } = services;
  const createLimiter = (most: number) => new RateLimiter(settings.unlimited ? Infinity : most, MINUTE);
  const cleanUp = async () => {
    sessions.endUnused();
    codes.deleteExpired();
    storedLimiters.deleteExpired();
    const erased = await accounts.eraseExpired();
    await cloudCopies.deleteUnused();
    if (erased) truncateWriteAheadLog(db);
    else retryWriteAheadLogTruncation(db);
  };
  return async (api) => {
    await api.register(async (signInApi) => {
      const [deviceLimiter, networkLimiter] = [
        createLimiter(MAX_SIGN_IN_REQUESTS.ofDevice),
        createLimiter(MAX_SIGN_IN_REQUESTS.ofAddress),
      ];
      // A trusted device is counted separately, so that others behind the same address can't prevent its sign-in.
      signInApi.addHook('preHandler', async ({ ip, body }) => {
        const deviceKey = findKeyHashIfDeviceTrusted(services, body);
        if (deviceKey) deviceLimiter.take(deviceKey);
        else networkLimiter.take(getClientNetwork(ip));
      });
      for (const createRoutes of [signUpAndEmailCodeRoutes, signInRoutes, passwordResetRoutes, oauthRoutes])
        await signInApi.register(createRoutes(services));
    });
    for (const createRoutes of [passwordSaltRoutes, sessionRoutes, accountChangeRoutes, cloudCopyRoutes])
      await api.register(createRoutes(services));

    api.addHook('onReady', async () => {
      // The journal may still contain deleted data if the server has crashed.
      truncateWriteAheadLog(db);
      await cleanUp();
    });
    api.addHook('onClose', cleanUp);
    runEvery(api, MINUTE, cleanUp);
    api.addHook('onReady', async () => void securityNotices.sendPending());
    runEvery(api, MINUTE, () => securityNotices.sendPending());
  };
}
