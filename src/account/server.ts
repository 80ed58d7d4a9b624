/**
 * The client of the app's own server, as the module `QZ.server`.
 *
 * `client/` sends the requests and stores the account's record. `session/` has the requests of a sign-in and of changes
 * of the account, and `sheets/` the forms. The password never leaves the device: `encryption/password.ts` derives two
 * keys from it, one for the server and one that decrypts the data key. `sheets/after-sign-in.ts` synchronises the diary
 * before it reports success.
 */
import { QZ } from '../foundation/qz';
import {
  base,
  baseFailed,
  baseOk,
  bases,
  config,
  enabled,
  lastBase,
  liveBases,
  resetHealth,
  tryBases,
} from './client/server-addresses';
import { backupVersions, pullBackup, pushBackup } from './client/backup-requests';
import { communityRequests } from './client/community-requests';
import { errorText } from './client/error-text';
import { features, featuresNow, hasAvg, oauthProviders } from './client/server-features';
import { marketRequests } from './client/market-requests';
import { connected } from './client/server-connection';
import { account, isAdmin, saveAccount, signedIn, signOut, user } from './client/account-record';
import { API, authed, request } from './client/requests';
import { netChanged, ping, probe, watch } from './client/server-probe';
import { b64url, fromB64url, random } from './encryption/cipher';
import { KDF_ITER, keys, unwrap, wrap } from './encryption/password';
import { open, seal } from './encryption/seal';
import { changeMail, changePassword, checkPassword, deleteAccount, logout, security } from './session/account-changes';
import * as protection from './session/protection';
import * as providers from './session/oauth-sign-in';
import { checkSignIns, me, newSignIns, signInSeen } from './session/recent-sign-ins';
import { login, mailCode, register, resetPassword } from './session/sign-in';
import { official, supportTelegram, telegram, telegramLink, telegramUnlink } from './session/telegram';

export const server = {
  // server addresses
  API,
  config,
  base,
  enabled,
  bases,
  liveBases,
  tryBases,
  lastBase,
  baseOk,
  baseFailed,
  resetHealth,
  // connection and supported features
  connected,
  ping,
  probe,
  netChanged,
  watch,
  features,
  featuresNow,
  oauthProviders,
  hasAvg,
  // requests
  request,
  authed,
  errorText,
  ...marketRequests,
  ...communityRequests,
  pushBackup,
  pullBackup,
  backupVersions,
  // session and keys
  account,
  saveAccount,
  signedIn,
  user,
  isAdmin,
  signOut,
  KDF_ITER,
  crypto: { random, b64url, fromB64url, keys, wrap, unwrap, seal, open },
  // signing in
  mailCode,
  register,
  login,
  resetPassword,
  ...providers,
  /**
   * Whether the sheet of an OAuth sign-in is open. If so, the sheet receives the code from a link that completes the
   * sign-in.
   */
  oauthWaiting: false,
  // account and its protection
  me,
  checkPassword,
  changePassword,
  changeMail,
  logout,
  deleteAccount,
  security,
  ...protection,
  checkSignIns,
  newSignIns,
  signInSeen,
  telegram,
  telegramLink,
  telegramUnlink,
  supportTelegram,
  official,
};

QZ.server = server;
