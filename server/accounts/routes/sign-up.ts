import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { withBodySchema } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { createNoAccountEmail } from '../../email/texts';
import { completeSignIn, createIdempotentSignIn } from '../complete-sign-in';
import { EmailAddressText, parseEmailAddress, NEW_ACCOUNT_FIELDS, ShortText } from '../fields';
import type { AccountServices } from '../services';

/** Creates accounts. Only somebody who can read the e-mails to an address learns whether it has an account. */
export function signUpRoutes(office: AccountServices): FastifyPluginAsyncTypebox {
  const { db, accounts, codes, people } = office;
  const once = createIdempotentSignIn(office);
  return async (api) => {
    const asking = withBodySchema({ email: EmailAddressText, purpose: Type.Enum(['register', 'change', 'reset']) });
    api.post('/auth/mail/code', asking, async (request) => {
      const { purpose } = request.body;
      const mail = parseEmailAddress(request.body.email);
      const caller = getClientInfo(request);
      const account = purpose === 'change' ? people.signedIn(request).account.id : undefined;
      const nobody = purpose === 'reset' && !accounts.byEmailAddress(mail);
      await codes.send({ mail, purpose, account }, caller, nobody ? createNoAccountEmail(caller.language) : undefined);
      return {};
    });

    api.post(
      '/auth/register',
      withBodySchema({ email: EmailAddressText, code: ShortText, ...NEW_ACCOUNT_FIELDS }),
      (request) =>
        once(request.body, () => {
          const { body } = request;
          const claim = { mail: parseEmailAddress(body.email), purpose: 'register' } as const;
          codes.check(claim, body.code, getClientInfo(request));
          return db.transaction(() => {
            const account = accounts.create(claim.mail, body, body.dataKey);
            codes.spend(claim);
            return completeSignIn(office, request, account, { via: 'register', device: body.device, proved: true });
          })();
        }),
    );
  };
}
