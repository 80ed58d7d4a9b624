/** Creates the services that the community's paths share. */
import type { AccountServices } from '../accounts/services';
import { PostingRules } from './posting-rules';
import { openCommunityData } from './data';

export function createCommunityServices(office: AccountServices) {
  const square = openCommunityData(office);
  return { ...office, ...square, manners: new PostingRules(office, square) };
}

export type CommunityServices = ReturnType<typeof createCommunityServices>;
