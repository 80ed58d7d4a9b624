/** Creates the services that the server's routes share, such as accounts, sessions and e-mails. */
import { CloudCopyStore } from '../cloud-copies/cloud-copy-store';
import type { Database } from '../database';
import { createStatementCache } from '../database/statement-cache';
import { EmailVerificationCodes } from '../email/email-codes';
import { SecurityNoticeQueue } from '../email/security-notices';
import { Mailer } from '../email/mailer';
import { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import { loadServerSecretKey } from '../secrets';
import { type IsSignedInAddress, SessionStore } from '../sessions/session-store';
import type { Settings } from '../settings';
import { TwoFactorAuth } from './two-factor-auth';
import { PasswordChecker } from './password-checker';
import { RequestAuthenticator } from './auth-service';
import { AccountStore } from './account-store';

export function createAccountServices(db: Database, settings: Settings) {
  const { unlimited = false, admins = [] } = settings;
  const sql = createStatementCache(db);
  const key = loadServerSecretKey(db, settings.dataDir, settings.secretKey);
  const accounts = new AccountStore(db, sql, key);
  const sessions = new SessionStore(db, sql);
  const storedLimiters = new StoredRateLimiters(db, sql, key);
  const mailer = new Mailer(storedLimiters, settings);
  const isSignedInAddress: IsSignedInAddress = (mail, ip) =>
    sessions.hasSessionFrom(accounts.findByEmailAddress(mail)?.id, ip);
  return {
    settings,
    db,
    sql,
    key,
    accounts,
    sessions,
    storedLimiters,
    mailer,
    securityNotices: new SecurityNoticeQueue(db, sql, mailer, storedLimiters, unlimited),
    auth: new RequestAuthenticator(accounts, sessions, admins),
    codes: new EmailVerificationCodes(sql, key, mailer, storedLimiters, isSignedInAddress, unlimited),
    passwordChecker: new PasswordChecker(accounts, storedLimiters, isSignedInAddress, unlimited),
    twoFactorAuth: new TwoFactorAuth(db, sql, key, storedLimiters),
    cloudCopies: new CloudCopyStore(db, sql),
  };
}

export type AccountServices = ReturnType<typeof createAccountServices>;
