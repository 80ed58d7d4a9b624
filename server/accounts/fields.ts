/** The schemas of the fields that devices send in requests about accounts. */
import { Type } from 'typebox';
import { OptionalOrNull, createInvalidFieldErrorOption } from '../requests/kit/body';
import { isEmailAddress, normalizeEmailAddress } from '../email/address';
import { HttpError } from '../requests/kit/http-error';

const KEY_ERROR = createInvalidFieldErrorOption('bad_key');

const base64url = (length: number) => Type.String({ pattern: `^[\\w-]{${length}}$`, ...KEY_ERROR });

export const AuthKey = Type.String({ pattern: '^[0-9a-f]{64}$', ...KEY_ERROR });
const Salt = base64url(22);
const Rounds = Type.Integer({ minimum: 100_000, maximum: 10_000_000, ...KEY_ERROR });
const WrappedKey = base64url(80);
export const DataKey = base64url(43);

/**
 * The schema of short texts such as ids, device keys and codes. Only the length is checked, because users may type a
 * code with spaces.
 */
export const ShortText = Type.String({ maxLength: 128 });
export const EmailAddressText = Type.String({ maxLength: 320, ...createInvalidFieldErrorOption('bad_contact') });

export const NEW_ACCOUNT_FIELDS = {
  authKey: AuthKey,
  salt: Salt,
  iter: Rounds,
  keyPw: WrappedKey,
  dataKey: DataKey,
  device: OptionalOrNull(ShortText),
};
export const NEW_PASSWORD_FIELDS = { newAuthKey: AuthKey, newSalt: Salt, newIter: Rounds, keyPw: WrappedKey };

export function toPasswordCredentials(body: { newAuthKey: string; newSalt: string; newIter: number; keyPw: string }) {
  return { authKey: body.newAuthKey, salt: body.newSalt, iter: body.newIter, keyPw: body.keyPw };
}

export function parseEmailAddress(text: string): string {
  const mail = normalizeEmailAddress(text);
  if (!isEmailAddress(mail)) throw new HttpError(400, 'bad_contact', 'This is no e-mail address');
  return mail;
}
