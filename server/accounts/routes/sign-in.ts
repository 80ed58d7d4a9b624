/**
 * Signs in with a password. If the server needs a code or a confirmation, the device repeats the whole request with it.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { Value } from 'typebox/value';
import { OptionalOrNull, createBodyValidationOptions } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { maskEmailAddress, normalizeEmailAddress } from '../../email/address';
import { completeSignIn, createSignInDeduplicator } from '../complete-sign-in';
import { AuthKey, EmailAddressText, ShortText } from '../fields';
import type { AccountServices } from '../services';

/**
 * The number of rounds with which the app derives a key from a new password. The server also returns this number for
 * addresses without an account, so that nobody learns whether an account exists.
 */
const DEFAULT_ROUNDS = 600_000;

/**
 * The two fields of a request that can contain the e-mail address. Accounts have no user names, so a name in `login` is
 * treated as an unknown e-mail address.
 */
const ADDRESS_FIELDS = { email: OptionalOrNull(EmailAddressText), login: OptionalOrNull(EmailAddressText) };
const SIGN_IN_FIELDS = {
  ...ADDRESS_FIELDS,
  authKey: AuthKey,
  device: OptionalOrNull(ShortText),
  deviceKey: OptionalOrNull(ShortText),
  code: OptionalOrNull(ShortText),
  totp: OptionalOrNull(ShortText),
  restore: OptionalOrNull(Type.Boolean()),
};
const SignIn = Type.Object(SIGN_IN_FIELDS);

function getEmailAddress({ email, login }: { email?: string | null; login?: string | null }): string {
  return normalizeEmailAddress(email ?? login ?? '');
}

/**
 * Adds the path that returns the salt and the number of rounds with which a device derives its key from the password.
 * An address without an account gets a made-up salt, so nobody learns whether an account exists.
 */
export function passwordSaltRoutes({ key, accounts }: AccountServices): FastifyPluginAsyncTypebox {
  /** Returns a salt that looks real and is always the same for an address. */
  function createFakeSalt(mail: string): string {
    return Buffer.from(key.sign('salt', mail), 'base64url').subarray(0, 16).toString('base64url');
  }

  return async (api) => {
    api.post('/auth/prelogin', createBodyValidationOptions(ADDRESS_FIELDS), async ({ body }) => {
      const account = accounts.findByEmailAddress(getEmailAddress(body));
      if (!account) return { salt: createFakeSalt(getEmailAddress(body)), iter: DEFAULT_ROUNDS };
      const { salt, iter } = accounts.getPassword(account.id);
      return { salt, iter };
    });
  };
}

/**
 * Returns the hash of the device's key if the device is trusted by the account. Returns null for any other device, and
 * if `signInBody` isn't the body of a sign-in request.
 */
export function findKeyHashIfDeviceTrusted(
  { accounts, sessions }: AccountServices,
  signInBody: unknown,
): string | null {
  return Value.Check(SignIn, signInBody)
    ? sessions.findTrustedDeviceKey(accounts.findByEmailAddress(getEmailAddress(signInBody))?.id, signInBody.deviceKey)
    : null;
}

export function signInRoutes(services: AccountServices): FastifyPluginAsyncTypebox {
  const { db, codes, passwordChecker, twoFactorAuth } = services;
  const runOnce = createSignInDeduplicator(services);

  return async (api) => {
    api.post('/auth/login', createBodyValidationOptions(SIGN_IN_FIELDS), (request) => {
      const { body } = request;
      const mail = getEmailAddress(body);
      const signIn = async () => {
        const clientInfo = getClientInfo(request);
        const trustedDeviceKey = findKeyHashIfDeviceTrusted(services, body);
        const account = passwordChecker.checkSignIn(mail, body.authKey, clientInfo, trustedDeviceKey);

        const codeSubject = { mail, purpose: 'login', account: account.id } as const;
        if (!trustedDeviceKey && !body.code) {
          // If the previous e-mail was sent too recently, no other one is sent now, and the response contains the
          // waiting time.
          const retryAfter = codes.getRetryAfter(codeSubject);
          if (!retryAfter) await codes.send(codeSubject, clientInfo);
          return { codeRequired: true, email: maskEmailAddress(mail), ...(retryAfter > 0 && { retryAfter }) };
        }
        if (!trustedDeviceKey) codes.check(codeSubject, body.code ?? '', clientInfo);

        const markTotpUsed = twoFactorAuth.checkSecondFactor(account.id, body.totp);
        if (!markTotpUsed) return { totpRequired: true };
        if (account.deleteAt !== null && !body.restore) {
          return { deleting: true, deleteAt: new Date(account.deleteAt).toISOString() };
        }

        return db.transaction(() => {
          if (!trustedDeviceKey) codes.markUsed(codeSubject);
          markTotpUsed();
          const via = trustedDeviceKey ? 'device' : 'code';
          return completeSignIn(services, request, account, {
            via,
            device: body.device,
            trustedDeviceKey,
            isMailboxProved: !trustedDeviceKey,
          });
        })();
      };
      const { authKey, device, code, totp } = body;
      // Without a code from an e-mail, a repeated request can't be told from a new sign-in after signing out.
      return device && code ? runOnce({ mail, authKey, device, code, totp }, signIn) : signIn();
    });
  };
}
