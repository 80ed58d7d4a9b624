/** Changes that a signed-in user makes to the account. Most need the password. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import { OptionalOrNull, withBodySchema } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { truncateJournal } from '../../database/prepared';
import { maskEmailAddress } from '../../email/address';
import { momentOf } from '../../email/texts';
import { getOfferedProviders } from '../../providers/oauth-client';
import { HttpError } from '../../requests/kit/http-error';
import {
  AuthKey,
  DataKey,
  EmailAddressText,
  parseEmailAddress,
  NEW_PASSWORD_FIELDS,
  newPassword,
  ShortText,
} from '../fields';
import type { AccountServices } from '../services';
import type { SignedInClient } from '../auth-service';
import { DELETION_GRACE_DAYS } from '../account-store';

const PASSWORD = { authKey: AuthKey };

export function accountChangeRoutes(office: AccountServices): FastifyPluginAsyncTypebox {
  const { db, settings, people, accounts, sessions, codes, guesses, authenticators, ownerLetters } = office;

  function confirmed(request: FastifyRequest<{ Body: { authKey: string } }>): SignedInClient {
    const visitor = people.signedIn(request);
    guesses.confirm(visitor.account, request.body.authKey, getClientInfo(request));
    return visitor;
  }

  function keyState(id: string) {
    const recovery = accounts.dataKey(id) !== null;
    return { e2e: !recovery, recovery };
  }

  return async (api) => {
    api.post(
      '/auth/password',
      withBodySchema({ ...PASSWORD, ...NEW_PASSWORD_FIELDS, totp: OptionalOrNull(ShortText) }),
      async (request) => {
        const { account, session } = confirmed(request);
        const spendTotp = authenticators.pass(account.id, request.body.totp);
        // This is an error, because older app versions would take any successful response for a changed password.
        if (!spendTotp) throw new HttpError(403, 'totp_required', "The authenticator's code is missing");
        db.transaction(() => {
          spendTotp();
          accounts.setPassword(account.id, newPassword(request.body));
          sessions.endAll(account.id, { session: session.id, deviceKey: session.deviceKey });
        })();
        guesses.clearFailedAttempts(account, getClientInfo(request));
        truncateJournal(db);
        return {};
      },
    );

    // If the device sends a data key, it is ignored: the server already has the key, or isn't supposed to have it.
    api.post(
      '/account/mail',
      withBodySchema({ ...PASSWORD, email: EmailAddressText, code: ShortText }),
      async (request) => {
        const { account } = confirmed(request);
        const claim = { mail: parseEmailAddress(request.body.email), purpose: 'change', account: account.id } as const;
        codes.check(claim, request.body.code, getClientInfo(request));
        db.transaction(() => {
          accounts.setMail(account.id, claim.mail);
          codes.spend(claim);
          ownerLetters.tell(account, 'moved', getClientInfo(request), maskEmailAddress(claim.mail));
        })();
        return { user: people.user({ ...account, mail: claim.mail }) };
      },
    );

    api.post('/account/delete', withBodySchema(PASSWORD), async (request) => {
      const { account, session } = confirmed(request);
      const deleteAt = db.transaction(() => {
        sessions.endAll(account.id, { deviceKey: session.deviceKey });
        const due = accounts.scheduleDeletion(account.id);
        ownerLetters.tell(account, 'deleted', getClientInfo(request), momentOf(due));
        return due;
      })();
      return { deleteAt: new Date(deleteAt).toISOString(), days: DELETION_GRACE_DAYS };
    });

    api.post(
      '/account/e2e',
      withBodySchema({ ...PASSWORD, on: Type.Boolean(), dataKey: OptionalOrNull(DataKey) }),
      async (request) => {
        const { id } = confirmed(request).account;
        const { on, dataKey } = request.body;
        if (on) {
          accounts.deleteDataKey(id);
          truncateJournal(db);
        } else if (dataKey) accounts.saveDataKey(id, dataKey);
        else throw new HttpError(400, 'bad_key', 'The data key is missing');
        return keyState(id);
      },
    );

    api.get('/account/security', async (request) => {
      const { id } = people.signedIn(request).account;
      return { totp: authenticators.state(id), oauth: getOfferedProviders(settings), ...keyState(id) };
    });

    api.post('/account/2fa/setup', withBodySchema(PASSWORD), async (request) =>
      authenticators.begin(confirmed(request).account),
    );

    api.post('/account/2fa/enable', withBodySchema({ code: ShortText }), async (request) => {
      const { id } = people.signedIn(request).account;
      const recovery = await authenticators.turnOn(id, request.body.code);
      return { totp: authenticators.state(id), recovery };
    });

    api.post('/account/2fa/disable', withBodySchema({ code: ShortText }), async (request) => {
      const { id } = people.signedIn(request).account;
      authenticators.turnOff(id, request.body.code);
      return { totp: authenticators.state(id) };
    });
  };
}
