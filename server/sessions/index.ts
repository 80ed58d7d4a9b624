/** The HTTP routes that return the signed-in user's account, sign out, and list and end the account's sessions. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { WEEK } from '../../src/foundation/time/durations';
import { ShortText } from '../accounts/fields';
import type { AccountServices } from '../accounts/services';
import { OptionalOrNull, createBodyValidationOptions } from '../requests/kit/body';
import { HttpError } from '../requests/kit/http-error';
import type { Session } from './session-store';

const SESSION_DAYS_OPTIONS = [7, 30, 90, 180, 365];

function toSessionInfo({ id, platform, version, via, ip, created }: Session) {
  return { id, platform, version, via, ip, created: new Date(created).toISOString() };
}

/**
 * Returns the sessions that began on other devices after the current session, within the last week. The app asks the
 * user whether these sign-ins were their own.
 */
function listNewElsewhere(currentSession: Session, all: readonly Session[]): Session[] {
  const since = Math.max(currentSession.created, Date.now() - WEEK);
  const elsewhere = ({ id, device }: Session) =>
    id !== currentSession.id && (!device || device !== currentSession.device);
  return all.filter((other) => other.created > since && elsewhere(other)).toSorted((a, b) => b.created - a.created);
}

export function sessionRoutes({ auth, accounts, sessions, cloudCopies }: AccountServices): FastifyPluginAsyncTypebox {
  return async (api) => {
    api.get('/me', async (request) => {
      const { account, session } = auth.requireSignedIn(request);
      const [all, versions] = [sessions.listByAccount(account.id), cloudCopies.listRevisions(account.id)];
      return {
        user: auth.toUser(account),
        backup: versions[0] ?? null,
        versions,
        sessions: all.length,
        recent: listNewElsewhere(session, all).map(toSessionInfo),
      };
    });

    api.post(
      '/auth/signout',
      createBodyValidationOptions({ all: OptionalOrNull(Type.Boolean()), deviceKey: OptionalOrNull(ShortText) }),
      async (request) => {
        const { all, deviceKey } = request.body;
        const session = auth.findSignedIn(request)?.session;
        // `requireSignedIn` throws if the user isn't signed in, because a successful response would wrongly say that
        // all sessions have ended.
        if (all) {
          const { id } = auth.requireSignedIn(request).account;
          sessions.endAll(id, { deviceKey: sessions.findTrustedDeviceKey(id, deviceKey) });
        } else if (session) sessions.signOut(session);
        return {};
      },
    );

    api.get('/account/sessions', async (request) => {
      const { account, session: currentSession } = auth.requireSignedIn(request);
      const list = sessions.listByAccount(account.id).map((session) => ({
        ...toSessionInfo(session),
        current: session.id === currentSession.id,
        lastUsed: new Date(session.lastUsed).toISOString(),
      }));
      return {
        current: currentSession.id,
        ttl: account.sessionDays,
        ttls: SESSION_DAYS_OPTIONS,
        sessions: list.toSorted((a, b) => Number(b.current) - Number(a.current)),
      };
    });

    const endSessionSchema = createBodyValidationOptions({
      id: OptionalOrNull(ShortText),
      others: OptionalOrNull(Type.Boolean()),
      deviceKey: OptionalOrNull(ShortText),
    });
    api.post('/account/sessions/end', endSessionSchema, async (request) => {
      const { account, session: currentSession } = auth.requireSignedIn(request);
      const { id, others, deviceKey } = request.body;
      if (others) {
        const keep = {
          session: currentSession.id,
          deviceKey: sessions.findTrustedDeviceKey(account.id, deviceKey) ?? currentSession.deviceKey,
        };
        return { ended: sessions.endAll(account.id, keep) };
      }
      const session = sessions.listByAccount(account.id).find((other) => other.id === id);
      if (!session) throw new HttpError(404, 'no_session', 'This session has ended already');
      sessions.end(session);
      return {};
    });

    api.put(
      '/account/sessions/ttl',
      createBodyValidationOptions({ days: Type.Enum(SESSION_DAYS_OPTIONS) }),
      async (request) => {
        const { id } = auth.requireSignedIn(request).account;
        accounts.setSessionDays(id, request.body.days);
        return { ended: sessions.endUnusedOfAccount(id) };
      },
    );
  };
}
