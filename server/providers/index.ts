/** The HTTP routes to sign in and sign up with an OAuth provider. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { completeSignIn, createSignInDeduplicator } from '../accounts/complete-sign-in';
import { AuthKey, NEW_ACCOUNT_FIELDS, ShortText } from '../accounts/fields';
import type { AccountServices } from '../accounts/services';
import { OptionalOrNull, createInvalidFieldErrorOption, createBodyValidationOptions } from '../requests/kit/body';
import { getClientInfo } from '../requests/kit/client-info';
import { createQueryValidationOptions } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';
import { createRandomDigits } from '../secrets';
import { type OAuthFlow, OAuthFlowStore, type OAuthOutcome } from './oauth-flow-store';
import { OAUTH_PROVIDER_IDS, OAuthClient, type OAuthProviderId } from './oauth-client';
import { RETURN_PAGE_HEADERS, renderOAuthReturnPage } from './return-page';

/**
 * Used both for the route and for the redirect URL given to the provider, so the two can't drift
 * apart.
 */
const RETURN_PATH = '/auth/oauth/return';
/**
 * Optional, because the provider returns either a code or an error. A return without them must
 * still reach the handler and get a readable page.
 */
const TextField = Type.Optional(Type.String());
const PROOF_FIELDS = { flow: ShortText, secret: ShortText, code: ShortText };
/**
 * The fields to finish a sign-in. `restore` cancels the requested deletion of an account. `authKey` is only needed for
 * that, and only if the account uses end-to-end encryption.
 */
const FINISH_FIELDS = {
  ...PROOF_FIELDS,
  totp: OptionalOrNull(ShortText),
  device: OptionalOrNull(ShortText),
  restore: OptionalOrNull(Type.Boolean()),
  authKey: OptionalOrNull(AuthKey),
};

/**
 * A sign-in passes through three requests: `begin` creates a flow, the provider sends the browser
 * to the return path, which stores the outcome in that flow, and the app then calls `finish` or
 * `register` with the flow's id, the secret and the digits. The flows are held in memory, so a
 * restart of the server ends all sign-ins in progress.
 */
export function oauthRoutes(services: AccountServices): FastifyPluginAsyncTypebox {
  const { db, settings, accounts, twoFactorAuth, passwordChecker } = services;
  const flows = new OAuthFlowStore();
  const [finishOnce, registerOnce] = [createSignInDeduplicator(services), createSignInDeduplicator(services)];

  return async (api) => {
    // Builds the client for each request, because without a configured public URL the address is
    // known only once the server listens. OAuth expects the same redirect URL when the code is
    // exchanged as when the user was sent away, and both uses get it from here.
    function createClient(id: OAuthProviderId): OAuthClient {
      const registration = settings.providers?.[id];
      if (!registration) throw new HttpError(403, 'oauth_off', 'This server does not offer this provider');
      return new OAuthClient(id, registration, (settings.publicUrl ?? api.listeningOrigin) + api.prefix + RETURN_PATH);
    }

    // Turns whatever the provider sent into an outcome to store. Errors while exchanging the code
    // or reading the profile become `oauth_provider` instead of failing the request, so the
    // browser still gets a page. A verified address comes with eight new digits, which the page
    // shows and the app must send back.
    async function getOutcome(
      flow: OAuthFlow,
      { code, error }: { code?: string; error?: string },
    ): Promise<OAuthOutcome> {
      if (!code) return { failure: error === 'access_denied' ? 'oauth_denied' : 'oauth_provider' };
      try {
        const mail = await createClient(flow.provider).fetchVerifiedEmail(code, flow.verifier);
        return mail ? { mail, digits: createRandomDigits(8) } : { failure: 'no_email' };
      } catch (failure) {
        console.error(`${flow.provider} confirmed no sign-in: ${(failure as Error).message}`);
        return { failure: 'oauth_provider' };
      }
    }

    const beginBody = createBodyValidationOptions({
      provider: Type.Enum(OAUTH_PROVIDER_IDS, createInvalidFieldErrorOption('oauth_off')),
    });
    // The secret goes only into this response, not into the provider's URL. Whoever sees that URL
    // or the return page therefore can't finish the sign-in with the digits alone.
    api.post('/auth/oauth/begin', beginBody, async (request) => {
      const client = createClient(request.body.provider);
      const { flow, secret } = flows.start(request.body.provider, getClientInfo(request));
      return { flow: flow.id, secret, url: client.createAuthorizationUrl(flow.id, flow.verifier) };
    });

    api.get(
      RETURN_PATH,
      createQueryValidationOptions({ state: TextField, code: TextField, error: TextField }),
      async (request, reply) => {
        // A missing, unknown or expired state finds no flow. Then the provider isn't asked, and
        // the page says that the sign-in has expired.
        const flow = flows.find(request.query.state ?? '');
        const outcome = flow && (await getOutcome(flow, request.query));
        // If the page is reloaded, the provider's code was already used and the result is a failure. It must not
        // replace an earlier success.
        if (flow && outcome && ('digits' in outcome || !flow.outcome || 'failure' in flow.outcome))
          flow.outcome = outcome;
        // The language comes from the device that began the sign-in, because the browser may
        // report another one.
        const { language } = flow?.clientInfo ?? getClientInfo(request);
        return reply.headers(RETURN_PAGE_HEADERS).send(renderOAuthReturnPage(language, flow && { ...flow, outcome }));
      },
    );

    // Every answer before the transaction leaves the flow in place, so the app can ask the user
    // for what is missing and send the same proof again with more fields.
    api.post('/auth/oauth/finish', createBodyValidationOptions(FINISH_FIELDS), (request) =>
      finishOnce(request.body, () => {
        const { body } = request;
        const confirmedUser = flows.checkConfirmation(body);
        if (!confirmedUser) return { pending: true };
        const account = accounts.findByEmailAddress(confirmedUser.mail);
        // The flow survives this error, so the app can go on to `register` with the same proof.
        if (!account)
          throw new HttpError(404, 'no_account', 'This address has no account', { email: confirmedUser.mail });
        // This only checks the code and returns the function that marks it as used. The marking
        // waits for the transaction, because an answer about the deletion or the password would
        // otherwise use up a code that the next request needs.
        const markTotpUsed = twoFactorAuth.checkSecondFactor(account.id, body.totp);
        if (!markTotpUsed) return { totpRequired: true };
        if (account.deleteAt !== null) {
          if (!body.restore) return { deleting: true, deleteAt: new Date(account.deleteAt).toISOString() };
          // With end-to-end encryption, only the password can decrypt the data, so the password is also required to
          // cancel the deletion.
          const isEndToEnd = accounts.getDataKey(account.id) === null;
          if (isEndToEnd && !body.authKey) return { passwordRequired: true, mail: account.mail };
          if (isEndToEnd) passwordChecker.checkPassword(account, body.authKey ?? '', getClientInfo(request));
        }
        // The code is marked as used in the same transaction as the sign-in, so the two take
        // effect together.
        const answer = db.transaction(() => {
          markTotpUsed();
          // The provider's confirmation of the mailbox counts as much as a code by e-mail. The device becomes trusted,
          // because a user who forgets the PIN could otherwise lose the diary.
          const via = `oauth:${confirmedUser.provider}`;
          return completeSignIn(services, request, account, { via, device: body.device, isMailboxProved: true });
        })();
        // Comes after the transaction, so that an error in it leaves the flow usable for another
        // attempt.
        flows.delete(body.flow);
        // Without end-to-end encryption the device gets the data key itself, and `keyPw` is
        // dropped. Otherwise the answer stays as it is, without the data key.
        return answer.e2e ? answer : { ...answer, keyPw: undefined, dataKey: accounts.getDataKey(account.id) };
      }),
    );

    api.post(
      '/auth/oauth/register',
      createBodyValidationOptions({ ...PROOF_FIELDS, ...NEW_ACCOUNT_FIELDS }),
      (request) =>
        registerOnce(request.body, () => {
          const { body } = request;
          const confirmedUser = flows.checkConfirmation(body);
          // Unlike `finish`, which answers `pending`, this refuses if the user hasn't returned
          // from the provider yet.
          if (!confirmedUser) throw new HttpError(403, 'expired', 'The provider has confirmed nothing');
          const answer = db.transaction(() => {
            // The address is the one that the provider confirmed, not one from the request.
            // Creating the account and signing in share a transaction, so a failed sign-in leaves
            // no account behind.
            const account = accounts.create(confirmedUser.mail, body, body.dataKey);
            return completeSignIn(services, request, account, {
              via: 'register',
              device: body.device,
              isMailboxProved: true,
            });
          })();
          flows.delete(body.flow);
          return answer;
        }),
    );
  };
}
