/** The sheets for signing in, signing up and changing the account, as members of `QZ.forms`. */
import { QZ } from '../foundation/qz';
import { openPasswordChangeSheet, openEmailChangeSheet } from './sheets/email-and-password';
import { openAccountDeletionSheet } from './sheets/account-deletion';
import { renderTotpField } from './sheets/form-parts';
import { openOAuthSheet } from './sheets/oauth-sheet';
import { OAUTH_PROVIDERS, renderOAuthButtons, getOAuthProviderName } from './sheets/oauth-providers';
import { openPasswordResetSheet } from './sheets/password-reset';
import { getLoginError, getEmailError, getPasswordError } from './sheets/validation';
import { openAccountPage, openAccountPageOrSignIn, openSignInOrSignUpSheet, openSignInSheet } from './sheets/sign-in';

export const accountForms = {
  accountSheet: openAccountPageOrSignIn,
  accountManage: openAccountPage,
  authSheet: openSignInOrSignUpSheet,
  signInSheet: openSignInSheet,
  oauthSheet: openOAuthSheet,
  resetSheet: openPasswordResetSheet,
  mailSheet: openEmailChangeSheet,
  changePasswordSheet: openPasswordChangeSheet,
  deleteAccountSheet: openAccountDeletionSheet,
  OAUTH: OAUTH_PROVIDERS,
  oauthName: getOAuthProviderName,
  oauthButtons: renderOAuthButtons,
  totpField: renderTotpField,
  mailProblem: getEmailError,
  passwordProblem: getPasswordError,
  loginProblem: getLoginError,
};

QZ.forms = Object.assign(QZ.forms ?? {}, accountForms);
