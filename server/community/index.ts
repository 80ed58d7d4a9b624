/** The feeds with their threads, the people who write there, and what keeps order among them. */
import type { FastifyPluginAsync } from 'fastify';
import type { AccountServices } from '../accounts/services';
import { limitRequestRate } from '../requests/waiting/request-rate';
import type { Tickets } from '../support/tickets';
import { createCommunityServices } from './services';
import { recordActionRoutes } from './feeds/marking';
import { feedReadRoutes } from './feeds/reading';
import { sharePageRoutes } from './feeds/sharing';
import { feedWriteRoutes } from './feeds/writing';
import { reportAndAppealRoutes } from './moderation/paths';
import { ownProfile } from './profiles/own';
import { publicProfiles } from './profiles/public';
import { lookOf } from './profiles/shown';

export const COMMUNITY_FEATURES = {
  voiceAbout: true,
  voicePics: true,
  replyReactions: true,
  share: true,
  articles: true,
  newsSource: true,
};

export function community(office: AccountServices, tickets: Tickets): FastifyPluginAsync {
  const desk = createCommunityServices(office);
  office.people.addToUser((account) => lookOf(desk.profiles.of(account.id), account));
  office.people.onErased((account) => desk.files.empty({ account: account.id }));
  return async (api) => {
    await api.register(feedWriteRoutes(desk, tickets));
    await api.register(async (open) => {
      await limitRequestRate(open, office.settings);
      await open.register(feedReadRoutes(desk));
    });
    for (const paths of [recordActionRoutes, sharePageRoutes, ownProfile, publicProfiles, reportAndAppealRoutes]) {
      await api.register(paths(desk));
    }
  };
}
