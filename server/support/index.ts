/**
 * The HTTP routes for messages to the support team, for its contact addresses, for donations and for the Telegram bot.
 */
import type { FastifyPluginAsync } from 'fastify';
import { MINUTE } from '../../src/foundation/time/durations';
import type { AccountServices } from '../accounts/services';
import { runEvery } from '../periodic-jobs';
import { HttpError } from '../requests/kit/http-error';
import type { SupportTicketOutbox } from './support-tickets';

/** The largest accepted message to the support team. It leaves room for four pictures in base64. */
const MAX_MESSAGE_BYTES = 6 * 1024 * 1024;

export function supportRoutes({ auth, settings }: AccountServices, tickets: SupportTicketOutbox): FastifyPluginAsync {
  return async (api) => {
    const messageOptions = { bodyLimit: MAX_MESSAGE_BYTES, config: { largeFromAnybody: true } } as const;
    api.post('/support/tickets', messageOptions, async (request) => tickets.receive(request, 'other'));
    runEvery(api, 5 * MINUTE, () => tickets.sendPending());
    api.addHook('onClose', () => tickets.waitUntilSent());

    api.get('/official', async () => ({ channel: null, bot: null, mail: settings.supportMail ?? null }));
    api.get('/donate/options', async () => []);

    // This server has no Telegram bot.
    api.get('/support/telegram', async () => ({ bot: null, url: null }));
    api.get('/account/telegram', async (request) => {
      auth.requireSignedIn(request);
      return { available: false, linked: false };
    });
    api.post('/account/telegram/link', async (request) => {
      auth.requireSignedIn(request);
      throw new HttpError(403, 'no_bot', 'This server has no Telegram bot');
    });
    api.post('/account/telegram/unlink', async (request) => {
      auth.requireSignedIn(request);
      return {};
    });
  };
}
