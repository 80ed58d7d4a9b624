/** What the community keeps. The server's paths and the admin's command both work on it. */
import type { Store } from '../database/store';
import { Files } from '../media/files';
import { Bans } from './moderation/bans';
import { Reports } from './moderation/reports';
import { Profiles } from './profiles/profiles';
import { Reactions } from './records/reactions';
import { Records } from './records/records';

export function openCommunityData(store: Store) {
  const files = new Files(store);
  const profiles = new Profiles(store, files);
  const records = new Records(store, files);
  return {
    files,
    profiles,
    records,
    reactions: new Reactions(store),
    reports: new Reports(store, records, profiles),
    bans: new Bans(store),
  };
}

export type CommunityData = ReturnType<typeof openCommunityData>;
