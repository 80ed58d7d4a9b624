/** Fills a server's database with many posts and liquidations. */
import { type AccountServices, createAccountServices } from '../../server/accounts/services';
import { createCommunityStores } from '../../server/community/community-stores';
import { openDatabase } from '../../server/database';
import { LiquidationStore } from '../../server/liquidations/record/liquidation-store';
import { getDatabasePath, type Settings } from '../../server/settings';
import { addLiquidations } from './busy-market';
import { createAccount, signInDevice } from './members';

const POSTS = 10_000;
const LIQUIDATIONS = 1_000_000;
const VIDEO_BYTES = 10e6;
const [COPY_BYTES, PART_BYTES] = [31e6, 250e3];

/** Creates a member with a large cloud copy. Returns the account's id and an access token. */
export function createMemberWithCopy(office: AccountServices) {
  const { cloudCopies: copies } = office;
  const account = createAccount(office, 'stranger');
  const parts = copies.beginUpload();
  for (let at = 0; at < COPY_BYTES; at += PART_BYTES) copies.append(parts, at, Buffer.alloc(PART_BYTES, 'A'));
  copies.commitRevision(account, 0, parts, COPY_BYTES);
  return { account, token: signInDevice(office, account) };
}

/**
 * Fills the database with posts and liquidations. Returns the access token of a member who has a cloud copy and has
 * posted a video.
 */
export function fillServer(settings: Settings): string {
  const db = openDatabase(getDatabasePath(settings));
  const office = createAccountServices(db, settings);
  const { profiles, records, files } = createCommunityStores(office);
  const { account, token } = createMemberWithCopy(office);
  profiles.change(account, { nick: 'Stranger' });

  const text = 'Bought a little more BTC, as on every Friday. '.repeat(10);
  db.transaction(() => {
    for (let place = 0; place < POSTS; place++) records.add({ account, feed: 'community', text, print: `${place}` });
  })();
  const post = records.add({ account, feed: 'community', text, print: 'with a video' });
  const video = files.beginUpload({ record: post.id }, { size: VIDEO_BYTES });
  files.append(video, Buffer.alloc(VIDEO_BYTES));
  files.finish(video, 'video/mp4');

  addLiquidations(new LiquidationStore(db), LIQUIDATIONS);
  db.close();
  return token;
}
