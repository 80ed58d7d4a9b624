/** A new password by a letter's code: the device fetches the data key, wraps it anew and sends that back. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Maybe, sent } from '../../requests/kit/body';
import { callerOf } from '../../requests/kit/caller';
import { leaveNoTrace } from '../../database/prepared';
import { Refusal } from '../../requests/kit/refusal';
import { admit } from '../admit';
import { Mail, mailbox, NEW_PASSWORD, newPassword, Word } from '../fields';
import type { Office } from '../office';

const PROOF = { email: Mail, code: Word, totp: Maybe(Word) };

/** Noted with the code: the end-to-end mode may change between the two steps. */
const [KEY_GIVEN, NO_KEY_GIVEN] = ['key', 'no key'];

export function reset(office: Office): FastifyPluginAsyncTypebox {
  const { db, accounts, sessions, codes, guesses, authenticators, copies } = office;

  function proved(request: FastifyRequest<{ Body: { email: string; code: string; totp?: string | null } }>) {
    const { email, code, totp } = request.body;
    const claim = { mail: mailbox(email), purpose: 'reset' } as const;
    const noted = codes.check(claim, code, callerOf(request));
    const account = accounts.byMail(claim.mail);
    if (!account) throw new Refusal(403, 'expired', 'The code is no longer valid');
    return { claim, noted, account, spendTotp: authenticators.pass(account.id, totp) };
  }

  return async (api) => {
    api.post('/auth/reset/key', sent(PROOF), async (request) => {
      const { claim, account, spendTotp } = proved(request);
      if (!spendTotp) return { totpRequired: true };
      const dataKey = accounts.dataKey(account.id);
      codes.note(claim, dataKey ? KEY_GIVEN : NO_KEY_GIVEN);
      return dataKey ? { e2e: false, dataKey } : { e2e: true };
    });

    api.post('/auth/reset', sent({ ...PROOF, ...NEW_PASSWORD, device: Maybe(Word) }), async (request) => {
      const { body } = request;
      const { claim, noted, account, spendTotp } = proved(request);
      if (!spendTotp) return { totpRequired: true };
      if (noted === null) throw new Refusal(400, 'bad_key', 'Ask for the data key first');
      if (noted === KEY_GIVEN && accounts.dataKey(account.id) === null) return { e2eLoss: true };

      const answer = db.transaction(() => {
        // The device has made up a new key: the old one, and all that it sealed, are of no use any more.
        if (noted === NO_KEY_GIVEN) {
          accounts.forgetDataKey(account.id);
          copies.deleteAll(account.id);
        }
        accounts.setPassword(account.id, newPassword(body));
        codes.spend(claim);
        spendTotp();
        sessions.endAll(account.id);
        return admit(office, request, account, { via: 'reset', device: body.device, proved: true });
      })();
      guesses.forget(account, callerOf(request));
      await copies.clear();
      leaveNoTrace(db);
      return answer;
    });
  };
}
