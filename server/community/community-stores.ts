/** Creates the stores for the community's data. The server's routes and `npm run admin` both use them. */
import type { DatabaseHandle } from '../database/handle';
import { MediaStore } from '../media/media-store';
import { BanStore } from './moderation/bans';
import { ReportStore } from './moderation/reports';
import { ProfileStore } from './profiles/profile-store';
import { ReactionStore } from './records/reaction-store';
import { FeedRecordStore } from './records/feed-record-store';

/**
 * The stores are built in the order of their dependencies: one MediaStore serves both profiles and
 * records, and the reports work on the same two store objects that callers receive.
 */
export function createCommunityStores(database: DatabaseHandle) {
  const files = new MediaStore(database);
  const profiles = new ProfileStore(database, files);
  const records = new FeedRecordStore(database, files);
  return {
    files,
    profiles,
    records,
    reactions: new ReactionStore(database),
    reports: new ReportStore(database, records, profiles),
    bans: new BanStore(database),
  };
}

/**
 * Derived from the function, so a store added to the returned object appears here by itself.
 */
export type CommunityStores = ReturnType<typeof createCommunityStores>;
