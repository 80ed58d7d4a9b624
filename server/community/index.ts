/** The feeds with their threads, the people who write there, and what keeps order among them. */
import type { FastifyPluginAsync } from 'fastify';
import type { Office } from '../accounts/office';
import { heldToPace } from '../requests/waiting/windows';
import type { Tickets } from '../support/tickets';
import { openDesk } from './desk';
import { marking } from './feeds/marking';
import { reading } from './feeds/reading';
import { sharing } from './feeds/sharing';
import { writing } from './feeds/writing';
import { complaints } from './moderation/paths';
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

export function community(office: Office, tickets: Tickets): FastifyPluginAsync {
  const desk = openDesk(office);
  office.people.addToUser((account) => lookOf(desk.profiles.of(account.id), account));
  office.people.onErased((account) => desk.files.empty({ account: account.id }));
  return async (api) => {
    await api.register(writing(desk, tickets));
    await api.register(async (open) => {
      await heldToPace(open, office.settings);
      await open.register(reading(desk));
    });
    for (const paths of [marking, sharing, ownProfile, publicProfiles, complaints]) {
      await api.register(paths(desk));
    }
  };
}
