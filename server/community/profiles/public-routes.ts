/** The HTTP routes for public profiles. No response contains an e-mail address. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { PublicProfile } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { sendMediaFile } from '../../media';
import { createQueryValidationOptions } from '../../requests/kit/query';
import { createNotFoundError } from '../../requests/kit/http-error';
import { areSecretsEqual } from '../../secrets';
import type { CommunityServices } from '../services';
import { PostsCursor, loadPostsPage } from '../feeds/feed-pages';
import { toProfileCard } from './profile-card';

/**
 * Returns the account whose id is in the request's URL. Throws for accounts without a name, because they aren't part of
 * the community.
 */
export function requireCommunityMember(
  { accounts, profiles }: CommunityServices,
  { params }: { params: unknown },
): Account {
  const account = accounts.findById((params as { id: string }).id);
  if (!account || !profiles.getProfile(account.id).nick) throw createNotFoundError();
  return account;
}

export function publicProfileRoutes(services: CommunityServices): FastifyPluginAsyncTypebox {
  const { auth, profiles, records, bans, files } = services;
  return async (api) => {
    api.get('/users/:id', async (request): Promise<PublicProfile> => {
      const [viewer, member] = [auth.findSignedIn(request)?.account, requireCommunityMember(services, request)];
      const { id, role, created } = auth.toUser(member);
      const profile = profiles.getProfile(id);
      const written = records.countWrittenBy(id);
      return {
        id,
        role,
        created,
        ...toProfileCard(profile, viewer),
        // The deposit isn't shown after the account was deleted, because its owner is signed out and can no longer hide
        // it.
        ...(member.deleteAt !== null && { deposit: null }),
        ...written,
        articles: written.posts,
        rating: profile.rating,
        banned: bans.findActive(id) !== undefined,
        mine: id === viewer?.id,
      };
    });

    const listed = createQueryValidationOptions({
      feed: Type.Optional(Type.Enum(['ideas', 'community'])),
      cursor: PostsCursor,
    });
    api.get('/users/:id/items', listed, async (request) => {
      const { feed = 'ideas', cursor } = request.query;
      return loadPostsPage(
        services,
        { feed, cursor, author: requireCommunityMember(services, request).id },
        auth.findSignedIn(request)?.account,
      );
    });

    api.get<{ Params: { id: string; n: string } }>('/avatars/:id/:n', async ({ params }, reply) => {
      const { photo } = profiles.getProfile(params.id);
      if (!photo || !areSecretsEqual(photo, params.n)) throw createNotFoundError();
      return sendMediaFile(files, files.listByOwner({ profile: params.id })[0], reply);
    });
  };
}
