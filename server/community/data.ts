/** Creates the stores for the community's data. The server's paths and `npm run admin` both use them. */
import type { DatabaseHandle } from '../database/handle';
import { MediaStore } from '../media/media-store';
import { BanStore } from './moderation/bans';
import { ReportStore } from './moderation/reports';
import { ProfileStore } from './profiles/profile-store';
import { ReactionStore } from './records/reaction-store';
import { FeedRecordStore } from './records/feed-record-store';

/**
 * Files come first because profiles and records both take them, and reports come after those two
 * for the same reason. All stores share the one handle that is passed in.
 */
export function openCommunityData(store: DatabaseHandle) {
  const files = new MediaStore(store);
  const profiles = new ProfileStore(store, files);
  const records = new FeedRecordStore(store, files);
  return {
    files,
    profiles,
    records,
    reactions: new ReactionStore(store),
    reports: new ReportStore(store, records, profiles),
    bans: new BanStore(store),
  };
}

/**
 * Follows the returned object, so the type needs no edit when a store is added.
 */
export type CommunityData = ReturnType<typeof openCommunityData>;
