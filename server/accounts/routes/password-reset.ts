/**
 * Sets a new password after the user has proved access to the mailbox with a code. The device fetches the data key,
 * encrypts it with the new password and sends it back.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { OptionalOrNull, withBodySchema } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { truncateJournal } from '../../database/prepared';
import { HttpError } from '../../requests/kit/http-error';
import { completeSignIn } from '../complete-sign-in';
import { EmailAddressText, parseEmailAddress, NEW_PASSWORD_FIELDS, newPassword, ShortText } from '../fields';
import type { AccountServices } from '../services';

const PROOF = { email: EmailAddressText, code: ShortText, totp: OptionalOrNull(ShortText) };

/**
 * Whether the server gave the device the data key. This is stored with the code, because end-to-end encryption may be
 * switched on or off between the two requests.
 */
const [KEY_GIVEN, NO_KEY_GIVEN] = ['key', 'no key'];

export function reset(office: AccountServices): FastifyPluginAsyncTypebox {
  const { db, accounts, sessions, codes, guesses, authenticators, copies } = office;

  function proved(request: FastifyRequest<{ Body: { email: string; code: string; totp?: string | null } }>) {
    const { email, code, totp } = request.body;
    const claim = { mail: parseEmailAddress(email), purpose: 'reset' } as const;
    const noted = codes.check(claim, code, getClientInfo(request));
    const account = accounts.byEmailAddress(claim.mail);
    if (!account) throw new HttpError(403, 'expired', 'The code is no longer valid');
    return { claim, noted, account, spendTotp: authenticators.pass(account.id, totp) };
  }

  return async (api) => {
    api.post('/auth/reset/key', withBodySchema(PROOF), async (request) => {
      const { claim, account, spendTotp } = proved(request);
      if (!spendTotp) return { totpRequired: true };
      const dataKey = accounts.dataKey(account.id);
      codes.note(claim, dataKey ? KEY_GIVEN : NO_KEY_GIVEN);
      return dataKey ? { e2e: false, dataKey } : { e2e: true };
    });

    api.post(
      '/auth/reset',
      withBodySchema({ ...PROOF, ...NEW_PASSWORD_FIELDS, device: OptionalOrNull(ShortText) }),
      async (request) => {
        const { body } = request;
        const { claim, noted, account, spendTotp } = proved(request);
        if (!spendTotp) return { totpRequired: true };
        if (noted === null) throw new HttpError(400, 'bad_key', 'Ask for the data key first');
        if (noted === KEY_GIVEN && accounts.dataKey(account.id) === null) return { e2eLoss: true };

        const answer = db.transaction(() => {
          // The device has created a new data key. The old key and all data that was encrypted with it are useless now.
          if (noted === NO_KEY_GIVEN) {
            accounts.deleteDataKey(account.id);
            copies.deleteAll(account.id);
          }
          accounts.setPassword(account.id, newPassword(body));
          codes.spend(claim);
          spendTotp();
          sessions.endAll(account.id);
          return completeSignIn(office, request, account, { via: 'reset', device: body.device, proved: true });
        })();
        guesses.clearFailedAttempts(account, getClientInfo(request));
        await copies.clear();
        truncateJournal(db);
        return answer;
      },
    );
  };
}
