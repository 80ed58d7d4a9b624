import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { withBodySchema } from '../../requests/kit/body';
import { callerOf } from '../../requests/kit/caller';
import { noAccountLetter } from '../../letters/texts';
import { completeSignIn, repeatable } from '../complete-sign-in';
import { Mail, parseEmailAddress, NEW_ACCOUNT, ShortText } from '../fields';
import type { AccountServices } from '../services';

/** Whether an address has an account is told only to somebody who reads its letters. */
export function signUp(office: AccountServices): FastifyPluginAsyncTypebox {
  const { db, accounts, codes, people } = office;
  const once = repeatable(office);
  return async (api) => {
    const asking = withBodySchema({ email: Mail, purpose: Type.Enum(['register', 'change', 'reset']) });
    api.post('/auth/mail/code', asking, async (request) => {
      const { purpose } = request.body;
      const mail = parseEmailAddress(request.body.email);
      const caller = callerOf(request);
      const account = purpose === 'change' ? people.signedIn(request).account.id : undefined;
      const nobody = purpose === 'reset' && !accounts.byMail(mail);
      await codes.send({ mail, purpose, account }, caller, nobody ? noAccountLetter(caller.language) : undefined);
      return {};
    });

    api.post('/auth/register', withBodySchema({ email: Mail, code: ShortText, ...NEW_ACCOUNT }), (request) =>
      once(request.body, () => {
        const { body } = request;
        const claim = { mail: parseEmailAddress(body.email), purpose: 'register' } as const;
        codes.check(claim, body.code, callerOf(request));
        return db.transaction(() => {
          const account = accounts.create(claim.mail, body, body.dataKey);
          codes.spend(claim);
          return completeSignIn(office, request, account, { via: 'register', device: body.device, proved: true });
        })();
      }),
    );
  };
}
