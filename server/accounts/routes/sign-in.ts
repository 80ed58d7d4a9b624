/** Signing in by password. A device repeats the whole request with each further thing that it is asked for. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { Value } from 'typebox/value';
import { OptionalOrNull, withBodySchema } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { maskEmailAddress, normalizeEmailAddress } from '../../email/address';
import { completeSignIn, createIdempotentSignIn } from '../complete-sign-in';
import { AuthKey, EmailAddressText, ShortText } from '../fields';
import type { AccountServices } from '../services';

/** What the app gives every new password. */
const USUAL_ROUNDS = 600_000;

/** No account of this server signs in by a name, so a name is an address that nobody has. */
const WHO = { email: OptionalOrNull(EmailAddressText), login: OptionalOrNull(EmailAddressText) };
const SIGN_IN = {
  ...WHO,
  authKey: AuthKey,
  device: OptionalOrNull(ShortText),
  deviceKey: OptionalOrNull(ShortText),
  code: OptionalOrNull(ShortText),
  totp: OptionalOrNull(ShortText),
  restore: OptionalOrNull(Type.Boolean()),
};
const SignIn = Type.Object(SIGN_IN);

function mailOf({ email, login }: { email?: string | null; login?: string | null }): string {
  return normalizeEmailAddress(email ?? login ?? '');
}

/** What a device needs to make its key of a password. It tells nobody whether the address has an account. */
export function preloginRoutes({ key, accounts }: AccountServices): FastifyPluginAsyncTypebox {
  /** Looks like a real one, and never changes. */
  function madeUpSalt(mail: string): string {
    return Buffer.from(key.sign('salt', mail), 'base64url').subarray(0, 16).toString('base64url');
  }

  return async (api) => {
    api.post('/auth/prelogin', withBodySchema(WHO), async ({ body }) => {
      const account = accounts.byEmailAddress(mailOf(body));
      if (!account) return { salt: madeUpSalt(mailOf(body)), iter: USUAL_ROUNDS };
      const { salt, iter } = accounts.password(account.id);
      return { salt, iter };
    });
  };
}

/** Null for a device that the account doesn't know. */
export function findKnownDeviceKey({ accounts, sessions }: AccountServices, body: unknown): string | null {
  return Value.Check(SignIn, body)
    ? sessions.findTrustedDeviceKey(accounts.byEmailAddress(mailOf(body))?.id, body.deviceKey)
    : null;
}

export function signInRoutes(office: AccountServices): FastifyPluginAsyncTypebox {
  const { db, codes, guesses, authenticators } = office;
  const once = createIdempotentSignIn(office);

  return async (api) => {
    api.post('/auth/login', withBodySchema(SIGN_IN), (request) => {
      const { body } = request;
      const mail = mailOf(body);
      const enter = async () => {
        const caller = getClientInfo(request);
        const known = findKnownDeviceKey(office, body);
        const account = guesses.signIn(mail, body.authKey, caller, known);

        const claim = { mail, purpose: 'login', account: account.id } as const;
        if (!known && !body.code) {
          // A wait in the answer means that no new letter went.
          const retryAfter = codes.wait(claim);
          if (!retryAfter) await codes.send(claim, caller);
          return { codeRequired: true, email: maskEmailAddress(mail), ...(retryAfter > 0 && { retryAfter }) };
        }
        if (!known) codes.check(claim, body.code ?? '', caller);

        const spendTotp = authenticators.pass(account.id, body.totp);
        if (!spendTotp) return { totpRequired: true };
        if (account.deleteAt !== null && !body.restore) {
          return { deleting: true, deleteAt: new Date(account.deleteAt).toISOString() };
        }

        return db.transaction(() => {
          if (!known) codes.spend(claim);
          spendTotp();
          const via = known ? 'device' : 'code';
          return completeSignIn(office, request, account, { via, device: body.device, known, proved: !known });
        })();
      };
      const { authKey, device, code, totp } = body;
      // Without a letter's code a repeat looks like a new sign-in that follows a sign-out.
      return device && code ? once({ mail, authKey, device, code, totp }, enter) : enter();
    });
  };
}
