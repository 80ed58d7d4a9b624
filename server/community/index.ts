/** The HTTP routes of the community: posts, replies, profiles and moderation. */
import type { FastifyPluginAsync } from 'fastify';
import type { AccountServices } from '../accounts/services';
import { limitRequestRate } from '../requests/load-control/request-rate';
import type { SupportTicketOutbox } from '../support/support-tickets';
import { createCommunityServices } from './services';
import { reactionAndDeletionRoutes } from './feeds/reaction-and-deletion-routes';
import { feedReadRoutes } from './feeds/read-routes';
import { sharedPostPageRoutes } from './feeds/share-routes';
import { feedWriteRoutes } from './feeds/write-routes';
import { reportAndAppealRoutes } from './moderation/routes';
import { ownProfileRoutes } from './profiles/own-routes';
import { publicProfileRoutes } from './profiles/public-routes';
import { toAuthorSummary } from './profiles/profile-card';

export const COMMUNITY_FEATURES = {
  voiceAbout: true,
  voicePics: true,
  replyReactions: true,
  share: true,
  articles: true,
  newsSource: true,
};

export function communityRoutes(accountServices: AccountServices, tickets: SupportTicketOutbox): FastifyPluginAsync {
  const services = createCommunityServices(accountServices);
  accountServices.auth.addUserFields((account) => toAuthorSummary(services.profiles.getProfile(account.id), account));
  accountServices.auth.onBeforeErase((account) => services.files.deleteContents({ account: account.id }));
  return async (api) => {
    await api.register(feedWriteRoutes(services, tickets));
    await api.register(async (publicApi) => {
      await limitRequestRate(publicApi, accountServices.settings);
      await publicApi.register(feedReadRoutes(services));
    });
    for (const createRoutes of [
      reactionAndDeletionRoutes,
      sharedPostPageRoutes,
      ownProfileRoutes,
      publicProfileRoutes,
      reportAndAppealRoutes,
    ]) {
      await api.register(createRoutes(services));
    }
  };
}
