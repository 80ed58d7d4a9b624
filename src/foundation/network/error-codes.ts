/** The error codes of the app server and those of the page itself. The server imports this file, too. */

/** Codes with a message for the user in `account/client/error-text.ts`. */
export type UserFacingErrorCode =
  | 'appeal_exists'
  | 'bad_contact'
  | 'bad_image'
  | 'bad_key'
  | 'bad_login'
  | 'bad_password'
  | 'bad_source'
  | 'bad_video'
  | 'banned'
  | 'conflict'
  | 'duplicate'
  | 'expired'
  | 'forbidden'
  | 'level_required'
  | 'links_new_account'
  | 'locked'
  | 'login_format'
  | 'login_mixed'
  | 'login_reserved'
  | 'login_taken'
  | 'mail_failed'
  | 'mail_taken'
  | 'maintenance'
  | 'nick_too_soon'
  | 'no_account'
  | 'no_email'
  | 'no_space'
  | 'not_banned'
  | 'not_found'
  | 'oauth_denied'
  | 'oauth_off'
  | 'oauth_provider'
  | 'own'
  | 'profile_required'
  | 'rating_negative'
  | 'special_glow'
  | 'text_required'
  | 'text_too_long'
  | 'title_too_long'
  | 'too_large'
  | 'too_many'
  | 'too_many_attempts'
  | 'too_many_links'
  | 'too_soon'
  | 'totp_on'
  | 'totp_required'
  | 'totp_setup'
  | 'totp_used'
  | 'totp_wrong'
  | 'unauthorized'
  | 'wrong_code'
  // This version of the server doesn't return these codes, but another version may.
  | 'backup_required'
  | 'domain_not_allowed'
  | 'mail_not_configured'
  | 'mail_off'
  | 'mail_required'
  | 'password_required';

/** Codes without a specific message. The page handles them itself or shows a general message. */
export type InternalErrorCode =
  | 'bad_address'
  | 'bad_offset'
  | 'bad_range'
  | 'bad_request'
  | 'bad_symbol'
  | 'busy'
  | 'failed'
  | 'no_bot'
  | 'no_session'
  | 'source';

export type ServerErrorCode = UserFacingErrorCode | InternalErrorCode;

/** Errors that the page itself detects, in the same form as the server's errors. */
export type ClientErrorCode =
  | 'cancelled'
  | 'decrypt'
  | 'local_changed'
  | 'no_crypto'
  | 'recovery_failed'
  | 'register_required'
  | 'tg_link';

/**
 * Codes for data that couldn't be applied or saved on this device. The code that throws such an error also provides its
 * message.
 */
export type ErrorCodeWithOwnMessage = 'not_applied' | 'not_written';

export type ErrorCode = ServerErrorCode | ClientErrorCode | ErrorCodeWithOwnMessage;
