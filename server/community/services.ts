/**
 * Creates the services that the community's routes share, such as the stores of posts and profiles and the rules for
 * posting.
 */
import type { AccountServices } from '../accounts/services';
import { PostingRules } from './posting-rules';
import { createCommunityStores } from './community-stores';

export function createCommunityServices(services: AccountServices) {
  const data = createCommunityStores(services);
  return { ...services, ...data, postingRules: new PostingRules(services, data) };
}

export type CommunityServices = ReturnType<typeof createCommunityServices>;
