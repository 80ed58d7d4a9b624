/** Paths for a signed-in device's account data and for its sessions. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { WEEK } from '../../src/foundation/time/durations';
import { ShortText } from '../accounts/fields';
import type { AccountServices } from '../accounts/services';
import { OptionalOrNull, withBodySchema } from '../requests/kit/body';
import { HttpError } from '../requests/kit/http-error';
import type { Session } from './session-store';

const LIFETIMES = [7, 30, 90, 180, 365];

function shown({ id, platform, version, via, ip, created }: Session) {
  return { id, platform, version, via, ip, created: new Date(created).toISOString() };
}

/**
 * Returns the sessions of other devices that began after this one. Earlier sign-ins were already shown on the devices
 * that were signed in then.
 */
function newSince(own: Session, all: readonly Session[]): Session[] {
  const since = Math.max(own.created, Date.now() - WEEK);
  const elsewhere = ({ id, device }: Session) => id !== own.id && (!device || device !== own.device);
  return all.filter((other) => other.created > since && elsewhere(other)).toSorted((a, b) => b.created - a.created);
}

export function sessionRoutes({ people, accounts, sessions, copies }: AccountServices): FastifyPluginAsyncTypebox {
  return async (api) => {
    api.get('/me', async (request) => {
      const { account, session } = people.signedIn(request);
      const [all, versions] = [sessions.of(account.id), copies.versions(account.id)];
      return {
        user: people.user(account),
        backup: versions[0] ?? null,
        versions,
        sessions: all.length,
        recent: newSince(session, all).map(shown),
      };
    });

    api.post(
      '/auth/signout',
      withBodySchema({ all: OptionalOrNull(Type.Boolean()), deviceKey: OptionalOrNull(ShortText) }),
      async (request) => {
        const { all, deviceKey } = request.body;
        const session = people.findSignedIn(request)?.session;
        // Throws if the user isn't signed in. A successful response would wrongly say that all sessions have ended.
        if (all) {
          const { id } = people.signedIn(request).account;
          sessions.endAll(id, { deviceKey: sessions.findTrustedDeviceKey(id, deviceKey) });
        } else if (session) sessions.signOut(session);
        return {};
      },
    );

    api.get('/account/sessions', async (request) => {
      const { account, session: own } = people.signedIn(request);
      const list = sessions.of(account.id).map((session) => ({
        ...shown(session),
        current: session.id === own.id,
        lastUsed: new Date(session.lastUsed).toISOString(),
      }));
      return {
        current: own.id,
        ttl: account.sessionDays,
        ttls: LIFETIMES,
        sessions: list.toSorted((a, b) => Number(b.current) - Number(a.current)),
      };
    });

    const ending = withBodySchema({
      id: OptionalOrNull(ShortText),
      others: OptionalOrNull(Type.Boolean()),
      deviceKey: OptionalOrNull(ShortText),
    });
    api.post('/account/sessions/end', ending, async (request) => {
      const { account, session: own } = people.signedIn(request);
      const { id, others, deviceKey } = request.body;
      if (others) {
        const spared = {
          session: own.id,
          deviceKey: sessions.findTrustedDeviceKey(account.id, deviceKey) ?? own.deviceKey,
        };
        return { ended: sessions.endAll(account.id, spared) };
      }
      const session = sessions.of(account.id).find((other) => other.id === id);
      if (!session) throw new HttpError(404, 'no_session', 'This session has ended already');
      sessions.end(session);
      return {};
    });

    api.put('/account/sessions/ttl', withBodySchema({ days: Type.Enum(LIFETIMES) }), async (request) => {
      const { id } = people.signedIn(request).account;
      accounts.setSessionDays(id, request.body.days);
      return { ended: sessions.endUnusedOfAccount(id) };
    });
  };
}
