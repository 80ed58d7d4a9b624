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
  getMainServerAddress,
  recordServerAddressFailure,
  recordServerAddressResponse,
  listServerAddresses,
  getServerSettings,
  hasServerAddress,
  getLastWorkingServerAddress,
  listAvailableServerAddresses,
  resetServerAddressHealth,
  listServerAddressesToTry,
} from './client/server-addresses';
import { fetchBackupRevisions, downloadBackup, uploadBackup } from './client/backup-requests';
import { communityRequests } from './client/community-requests';
import { getServerErrorText } from './client/error-text';
import {
  loadServerFeatures,
  getCachedServerFeatures,
  hasServerAveragePrices,
  getOAuthProviders,
} from './client/server-features';
import { marketRequests } from './client/market-requests';
import { isServerReachable } from './client/server-connection';
import {
  getAccountRecord,
  isAdmin,
  saveAccountRecord,
  isUserSignedIn,
  signOutOnThisDevice,
  getSignedInUser,
} from './client/account-record';
import { API_VERSION, requestWithSession, requestAppServer } from './client/requests';
import {
  recheckServerAddresses,
  checkServerReachable,
  findRespondingServerAddress,
  startServerConnectionChecks,
} from './client/server-probe';
import { encodeBase64Url, decodeBase64Url, createRandomBytes } from './encryption/cipher';
import { KEY_DERIVATION_ITERATIONS, derivePasswordKeys, decryptDataKey, encryptDataKey } from './encryption/password';
import { decryptJson, encryptJson } from './encryption/seal';
import {
  changeEmail,
  changePassword,
  deriveAccountPasswordKeys,
  deleteAccount,
  revokeSessionsAndSignOut,
  fetchAccountSecurity,
} from './session/account-changes';
import {
  fetchSessions,
  endSession,
  endOtherSessions,
  setSessionLifetime,
  setEndToEndEncryption,
  startAuthenticatorSetup,
  enableAuthenticator,
  disableAuthenticator,
} from './session/protection';
import {
  getRunningOAuthSignIn,
  beginOAuthSignIn,
  finishOAuthSignIn,
  unlockOAuthAccountWithPassword,
  cancelOAuthSignIn,
  registerOAuthAccount,
  handleOAuthLink,
} from './session/oauth-sign-in';
import { loadNewSignIns, fetchOwnAccount, listNewSignIns, markSignInAsSeen } from './session/recent-sign-ins';
import { signInWithPassword, sendEmailCode, registerAccount, resetPassword } from './session/sign-in';
import {
  fetchOfficialEmail,
  fetchSupportTelegram,
  fetchTelegramState,
  createTelegramLink,
  unlinkTelegram,
} from './session/telegram';

export const server = {
  // server addresses
  API: API_VERSION,
  config: getServerSettings,
  base: getMainServerAddress,
  enabled: hasServerAddress,
  bases: listServerAddresses,
  liveBases: listAvailableServerAddresses,
  tryBases: listServerAddressesToTry,
  lastBase: getLastWorkingServerAddress,
  baseOk: recordServerAddressResponse,
  baseFailed: recordServerAddressFailure,
  resetHealth: resetServerAddressHealth,
  // connection and supported features
  connected: isServerReachable,
  ping: checkServerReachable,
  probe: findRespondingServerAddress,
  netChanged: recheckServerAddresses,
  watch: startServerConnectionChecks,
  features: loadServerFeatures,
  featuresNow: getCachedServerFeatures,
  oauthProviders: getOAuthProviders,
  hasAvg: hasServerAveragePrices,
  // requests
  request: requestAppServer,
  authed: requestWithSession,
  errorText: getServerErrorText,
  ...marketRequests,
  ...communityRequests,
  pushBackup: uploadBackup,
  pullBackup: downloadBackup,
  backupVersions: fetchBackupRevisions,
  // session and keys
  account: getAccountRecord,
  saveAccount: saveAccountRecord,
  signedIn: isUserSignedIn,
  user: getSignedInUser,
  isAdmin,
  signOut: signOutOnThisDevice,
  KDF_ITER: KEY_DERIVATION_ITERATIONS,
  crypto: {
    random: createRandomBytes,
    b64url: encodeBase64Url,
    fromB64url: decodeBase64Url,
    keys: derivePasswordKeys,
    wrap: encryptDataKey,
    unwrap: decryptDataKey,
    seal: encryptJson,
    open: decryptJson,
  },
  // signing in
  mailCode: sendEmailCode,
  register: registerAccount,
  login: signInWithPassword,
  resetPassword,
  oauthFlow: getRunningOAuthSignIn,
  oauthBegin: beginOAuthSignIn,
  oauthFinish: finishOAuthSignIn,
  oauthUnlock: unlockOAuthAccountWithPassword,
  oauthCancel: cancelOAuthSignIn,
  oauthRegister: registerOAuthAccount,
  oauthLink: handleOAuthLink,
  /**
   * Whether the sheet of an OAuth sign-in is open. If so, the sheet receives the code from a link that completes the
   * sign-in.
   */
  oauthWaiting: false,
  // account and its protection
  me: fetchOwnAccount,
  checkPassword: deriveAccountPasswordKeys,
  changePassword,
  changeMail: changeEmail,
  logout: revokeSessionsAndSignOut,
  deleteAccount,
  security: fetchAccountSecurity,
  sessions: fetchSessions,
  endSession,
  endOtherSessions,
  setSessionTtl: setSessionLifetime,
  setE2E: setEndToEndEncryption,
  totpSetup: startAuthenticatorSetup,
  totpEnable: enableAuthenticator,
  totpDisable: disableAuthenticator,
  checkSignIns: loadNewSignIns,
  newSignIns: listNewSignIns,
  signInSeen: markSignInAsSeen,
  telegram: fetchTelegramState,
  telegramLink: createTelegramLink,
  telegramUnlink: unlinkTelegram,
  supportTelegram: fetchSupportTelegram,
  official: fetchOfficialEmail,
};

QZ.server = server;
