import type { AccountServices } from '../accounts/services';
import { PostingRules } from './posting-rules';
import { openCommunityData } from './data';

export function createCommunityServices(services: AccountServices) {
  const data = openCommunityData(services);
  return { ...services, ...data, postingRules: new PostingRules(services, data) };
}

export type CommunityServices = ReturnType<typeof createCommunityServices>;
