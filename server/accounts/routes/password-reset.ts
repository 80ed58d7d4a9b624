/**
 * Sets a new password after the user has proved access to the mailbox with a code. Usually the device fetches the key
 * of the user's data, encrypts it with the new password and sends it back. For an account with end-to-end encryption,
 * the server doesn't have this key. The account's cloud copies can then no longer be decrypted and are deleted.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { OptionalOrNull, createBodyValidationOptions } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { truncateWriteAheadLog } from '../../database/statement-cache';
import { HttpError } from '../../requests/kit/http-error';
import { completeSignIn } from '../complete-sign-in';
import { EmailAddressText, parseEmailAddress, NEW_PASSWORD_FIELDS, toPasswordCredentials, ShortText } from '../fields';
import type { AccountServices } from '../services';

const PROOF_FIELDS = { email: EmailAddressText, code: ShortText, totp: OptionalOrNull(ShortText) };

/**
 * When a device asks for the account's data key during a password reset, one of these two notes is stored with the
 * reset code. The note records whether the server has sent the key. The server can't find this out later, because
 * end-to-end encryption may be switched on or off before the device sends the new password.
 */
const [KEY_SENT, NO_KEY_SENT] = ['key', 'no key'];

export function passwordResetRoutes(services: AccountServices): FastifyPluginAsyncTypebox {
  const { db, accounts, sessions, codes, passwordChecker, twoFactorAuth, cloudCopies } = services;

  function checkProof(request: FastifyRequest<{ Body: { email: string; code: string; totp?: string | null } }>) {
    const { email, code, totp } = request.body;
    const codeSubject = { mail: parseEmailAddress(email), purpose: 'reset' } as const;
    const note = codes.check(codeSubject, code, getClientInfo(request));
    const account = accounts.findByEmailAddress(codeSubject.mail);
    if (!account) throw new HttpError(403, 'expired', 'The code is no longer valid');
    return { codeSubject, note, account, markTotpUsed: twoFactorAuth.checkSecondFactor(account.id, totp) };
  }

  return async (api) => {
    api.post('/auth/reset/key', createBodyValidationOptions(PROOF_FIELDS), async (request) => {
      const { codeSubject, account, markTotpUsed } = checkProof(request);
      if (!markTotpUsed) return { totpRequired: true };
      const dataKey = accounts.getDataKey(account.id);
      codes.saveNote(codeSubject, dataKey ? KEY_SENT : NO_KEY_SENT);
      return dataKey ? { e2e: false, dataKey } : { e2e: true };
    });

    api.post(
      '/auth/reset',
      createBodyValidationOptions({ ...PROOF_FIELDS, ...NEW_PASSWORD_FIELDS, device: OptionalOrNull(ShortText) }),
      async (request) => {
        const { body } = request;
        const { codeSubject, note, account, markTotpUsed } = checkProof(request);
        if (!markTotpUsed) return { totpRequired: true };
        if (note === null) throw new HttpError(400, 'bad_key', 'Ask for the data key first');
        if (note === KEY_SENT && accounts.getDataKey(account.id) === null) return { e2eLoss: true };

        const answer = db.transaction(() => {
          // If the server hasn't sent the old data key, the device has created a new one. The old key and all data that
          // was encrypted with it are then useless.
          if (note === NO_KEY_SENT) {
            accounts.deleteDataKey(account.id);
            cloudCopies.deleteAll(account.id);
          }
          accounts.setPassword(account.id, toPasswordCredentials(body));
          codes.markUsed(codeSubject);
          markTotpUsed();
          sessions.endAll(account.id);
          return completeSignIn(services, request, account, {
            via: 'reset',
            device: body.device,
            isMailboxProved: true,
          });
        })();
        passwordChecker.clearFailedAttempts(account, getClientInfo(request));
        await cloudCopies.deleteUnused();
        truncateWriteAheadLog(db);
        return answer;
      },
    );
  };
}
