/** Changes that a signed-in user makes to the account. Most need the password. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import { OptionalOrNull, createBodyValidationOptions } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { truncateWriteAheadLog } from '../../database/statement-cache';
import { maskEmailAddress } from '../../email/address';
import { formatUtcDateTime } from '../../email/texts';
import { getOfferedOAuthProviders } from '../../providers/oauth-client';
import { HttpError } from '../../requests/kit/http-error';
import {
  AuthKey,
  DataKey,
  EmailAddressText,
  parseEmailAddress,
  NEW_PASSWORD_FIELDS,
  toPasswordCredentials,
  ShortText,
} from '../fields';
import type { AccountServices } from '../services';
import type { SignedInClient } from '../auth-service';
import { DELETION_GRACE_DAYS } from '../account-store';

const PASSWORD_FIELDS = { authKey: AuthKey };

/**
 * The handlers follow one pattern: prove the right to make the change, write in a transaction
 * where several writes belong together, then answer with the resulting state.
 */
export function accountChangeRoutes(services: AccountServices): FastifyPluginAsyncTypebox {
  const { db, settings, auth, accounts, sessions, codes, passwordChecker, twoFactorAuth, securityNotices } = services;

  // The session comes first, so the password is checked against the account of the session and not
  // against an address from the body. The result of `checkPassword` isn't used, so a wrong
  // password has to leave through an exception.
  function requirePassword(request: FastifyRequest<{ Body: { authKey: string } }>): SignedInClient {
    const client = auth.requireSignedIn(request);
    passwordChecker.checkPassword(client.account, request.body.authKey, getClientInfo(request));
    return client;
  }

  // Both flags come from one stored fact, so exactly one of them is true. Called after a change,
  // this reports what is stored and not what was asked for.
  function describeEncryption(id: string) {
    const recovery = accounts.getDataKey(id) !== null;
    return { e2e: !recovery, recovery };
  }

  return async (api) => {
    api.post(
      '/auth/password',
      createBodyValidationOptions({ ...PASSWORD_FIELDS, ...NEW_PASSWORD_FIELDS, totp: OptionalOrNull(ShortText) }),
      async (request) => {
        const { account, session } = requirePassword(request);
        // The code is checked here but marked as used through the returned function, inside the
        // transaction below. An account without a second factor gets a function too, so a missing
        // one means that a code is needed.
        const markTotpUsed = twoFactorAuth.checkSecondFactor(account.id, request.body.totp);
        // A missing code is an error here, because older app versions would take any successful response for a changed
        // password.
        if (!markTotpUsed) throw new HttpError(403, 'totp_required', "The authenticator's code is missing");
        db.transaction(() => {
          markTotpUsed();
          accounts.setPassword(account.id, toPasswordCredentials(request.body));
          // The current session is passed along here. The deletion further down leaves it out, and
          // there the requesting device is signed out too.
          sessions.endAll(account.id, { session: session.id, deviceKey: session.deviceKey });
        })();
        passwordChecker.clearFailedAttempts(account, getClientInfo(request));
        truncateWriteAheadLog(db);
        return {};
      },
    );

    // A device may also send a data key with this request. The key is ignored, because the server already has it or
    // isn't supposed to have it.
    api.post(
      '/account/mail',
      createBodyValidationOptions({ ...PASSWORD_FIELDS, email: EmailAddressText, code: ShortText }),
      async (request) => {
        const { account } = requirePassword(request);
        // `mail` is the new address, so the code proves access to the new mailbox. The check and
        // `markUsed` must get the same subject, or a different code would be marked than the one
        // that was checked.
        const codeSubject = {
          mail: parseEmailAddress(request.body.email),
          purpose: 'change',
          account: account.id,
        } as const;
        codes.check(codeSubject, request.body.code, getClientInfo(request));
        db.transaction(() => {
          accounts.setEmailAddress(account.id, codeSubject.mail);
          codes.markUsed(codeSubject);
          securityNotices.add(account, 'moved', getClientInfo(request), maskEmailAddress(codeSubject.mail));
        })();
        // `account` was read before the update and still holds the old address, so the new one is
        // put over it for the response.
        return { user: auth.toUser({ ...account, mail: codeSubject.mail }) };
      },
    );

    api.post('/account/delete', createBodyValidationOptions(PASSWORD_FIELDS), async (request) => {
      const { account, session } = requirePassword(request);
      // The time is returned from the transaction so that the notice and the response name the
      // same moment. Until the deletion, a sign-in with `restore: true` can take the account back.
      const deleteAt = db.transaction(() => {
        sessions.endAll(account.id, { deviceKey: session.deviceKey });
        const deletionTime = accounts.scheduleDeletion(account.id);
        securityNotices.add(account, 'deleted', getClientInfo(request), formatUtcDateTime(deletionTime));
        return deletionTime;
      })();
      return { deleteAt: new Date(deleteAt).toISOString(), days: DELETION_GRACE_DAYS };
    });

    api.post(
      '/account/e2e',
      createBodyValidationOptions({ ...PASSWORD_FIELDS, on: Type.Boolean(), dataKey: OptionalOrNull(DataKey) }),
      async (request) => {
        const { id } = requirePassword(request).account;
        const { on, dataKey } = request.body;
        // Switching on removes the server's copy of the key, and a key sent along is ignored.
        // Switching off needs the key from the device, because nothing is stored for an account
        // with end-to-end encryption. Without it, nothing changes.
        if (on) {
          accounts.deleteDataKey(id);
          truncateWriteAheadLog(db);
        } else if (dataKey) accounts.saveDataKey(id, dataKey);
        else throw new HttpError(400, 'bad_key', 'The data key is missing');
        return describeEncryption(id);
      },
    );

    api.get('/account/security', async (request) => {
      const { id } = auth.requireSignedIn(request).account;
      return { totp: twoFactorAuth.getState(id), oauth: getOfferedOAuthProviders(settings), ...describeEncryption(id) };
    });

    api.post('/account/2fa/setup', createBodyValidationOptions(PASSWORD_FIELDS), async (request) =>
      twoFactorAuth.startSetup(requirePassword(request).account),
    );

    api.post('/account/2fa/enable', createBodyValidationOptions({ code: ShortText }), async (request) => {
      const { id } = auth.requireSignedIn(request).account;
      const recovery = await twoFactorAuth.turnOn(id, request.body.code);
      return { totp: twoFactorAuth.getState(id), recovery };
    });

    // The code is the proof here, and a recovery code counts as well. A wrong one has to throw in
    // `turnOff`, since the lines after it run without a further check.
    api.post('/account/2fa/disable', createBodyValidationOptions({ code: ShortText }), async (request) => {
      const { id } = auth.requireSignedIn(request).account;
      twoFactorAuth.turnOff(id, request.body.code);
      return { totp: twoFactorAuth.getState(id) };
    });
  };
}
