import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { createBodyValidationOptions } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { createAccountNotFoundEmail } from '../../email/texts';
import { completeSignIn, createSignInDeduplicator } from '../complete-sign-in';
import { EmailAddressText, parseEmailAddress, NEW_ACCOUNT_FIELDS, ShortText } from '../fields';
import type { AccountServices } from '../services';

/**
 * Sends codes to e-mail addresses and creates accounts. Only a user who can read the e-mails to an address learns
 * whether the address has an account.
 */
export function signUpAndEmailCodeRoutes(services: AccountServices): FastifyPluginAsyncTypebox {
  const { db, accounts, codes, auth } = services;
  const runOnce = createSignInDeduplicator(services);
  return async (api) => {
    const codeRequestSchema = createBodyValidationOptions({
      email: EmailAddressText,
      purpose: Type.Enum(['register', 'change', 'reset']),
    });
    api.post('/auth/mail/code', codeRequestSchema, async (request) => {
      const { purpose } = request.body;
      const mail = parseEmailAddress(request.body.email);
      const clientInfo = getClientInfo(request);
      const account = purpose === 'change' ? auth.requireSignedIn(request).account.id : undefined;
      const hasNoAccount = purpose === 'reset' && !accounts.findByEmailAddress(mail);
      await codes.send(
        { mail, purpose, account },
        clientInfo,
        hasNoAccount ? createAccountNotFoundEmail(clientInfo.language) : undefined,
      );
      return {};
    });

    api.post(
      '/auth/register',
      createBodyValidationOptions({ email: EmailAddressText, code: ShortText, ...NEW_ACCOUNT_FIELDS }),
      (request) =>
        runOnce(request.body, () => {
          const { body } = request;
          const codeSubject = { mail: parseEmailAddress(body.email), purpose: 'register' } as const;
          codes.check(codeSubject, body.code, getClientInfo(request));
          return db.transaction(() => {
            const account = accounts.create(codeSubject.mail, body, body.dataKey);
            codes.markUsed(codeSubject);
            return completeSignIn(services, request, account, {
              via: 'register',
              device: body.device,
              isMailboxProved: true,
            });
          })();
        }),
    );
  };
}
