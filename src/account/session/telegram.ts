/**
 * Requests about the support's Telegram bot and the project's contacts. Names and links in an unexpected form are never
 * shown or opened.
 */
import { T } from '../../foundation/i18n';
import { requestWithSession, requestAppServer } from '../client/requests';
import { createErrorWithCode } from '../server-error';
import { requestWithPassword } from './account-changes';

export const TELEGRAM_HOST = 't.me';
const HANDLE = '[A-Za-z]\\w{3,31}';
const HANDLE_PATTERN = new RegExp(`^${HANDLE}$`);
const LINK_PATTERN = new RegExp(`^https://${TELEGRAM_HOST.replaceAll('.', '\\.')}/${HANDLE}\\?start=L[\\w-]{32}$`);

export interface TelegramState {
  available?: boolean;
  bot?: string;
  linked?: boolean;
  username?: string;
  name?: string;
}

export function isTelegramHandle(name: unknown): name is string {
  return typeof name === 'string' && HANDLE_PATTERN.test(name);
}

/** Fetches whether the support's Telegram bot is available, and whether the account is linked to it. */
export async function fetchTelegramState(): Promise<TelegramState> {
  const told = (await requestWithSession<TelegramState | null>('GET', '/account/telegram')) ?? {};
  return told.available && !isTelegramHandle(told.bot) ? { available: false, linked: Boolean(told.linked) } : told;
}

/**
 * Returns a link to the support's Telegram bot that links the account to the user's Telegram. The link works once,
 * within `ttl` seconds.
 */
export async function createTelegramLink(password: string): Promise<{ url: string; ttl?: number }> {
  const answer = await requestWithPassword<{ url: string } | null>('/account/telegram/link', password);
  if (answer && LINK_PATTERN.test(answer.url)) return answer;
  throw createErrorWithCode('tg_link', T('Сервер прислал неверную ссылку на бота'), { status: 502 });
}

export function unlinkTelegram(): Promise<unknown> {
  return requestWithSession('POST', '/account/telegram/unlink', {});
}

/**
 * Fetches the name of the support's Telegram bot and the link to it. The caller must check both before they are used.
 */
export function fetchSupportTelegram(): Promise<{ bot?: unknown; url?: unknown } | null> {
  return requestAppServer('GET', '/support/telegram');
}

/** Fetches the project's official email address. */
export function fetchOfficialEmail(): Promise<{ mail?: unknown } | null> {
  return requestAppServer('GET', '/official');
}
