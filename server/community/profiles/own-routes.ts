/** Paths for the user's own profile. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import type { CodeAnswer, ProfileRecord } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { withErrorCode, withBodySchema } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { truncateJournal } from '../../database/prepared';
import { maskEmailAddress } from '../../email/address';
import type { CodeSubject } from '../../email/codes';
import { parseJpeg } from '../../media/jpeg';
import type { CommunityServices } from '../services';
import { validateProfileChange, nameLockedUntil, PROFILE_FIELDS } from './validate-change';
import { toProfileCard } from './profile-card';

const PHOTO_SIDE = 512;
const PHOTO = { ...withBodySchema({ image: Type.String(withErrorCode('bad_image')) }), bodyLimit: 2 * 1024 * 1024 };

function recordOf({ profiles, bans, people: auth }: CommunityServices, account: Account): ProfileRecord {
  const profile = profiles.of(account.id);
  const ban = bans.current(account.id);
  const until = nameLockedUntil(profile);
  return {
    ...toProfileCard(profile, account),
    // The editor gets the chosen look even while others can't see it.
    badge: profile.badge,
    glow: profile.glow,
    ...(until && { nickChangeAfter: new Date(until).toISOString() }),
    banned: ban ? { reason: ban.reason } : null,
    appealAccepted: bans.wasLiftedRecently(account.id),
    depositShow: profile.deposit_show > 0,
    stats: { rating: profile.rating },
    user: auth.user(account),
  };
}

async function askForCode(
  { codes }: CommunityServices,
  codeSubject: CodeSubject,
  request: FastifyRequest,
): Promise<CodeAnswer> {
  if (!codes.wait(codeSubject)) await codes.send(codeSubject, getClientInfo(request));
  return { codeRequired: true, email: maskEmailAddress(codeSubject.mail), retryAfter: codes.wait(codeSubject) };
}

export function ownProfileRoutes(services: CommunityServices): FastifyPluginAsyncTypebox {
  const { people: auth, profiles, codes, manners: postingRules } = services;
  return async (api) => {
    api.get('/profile', async (request) => recordOf(services, auth.signedIn(request).account));

    api.put('/profile', withBodySchema(PROFILE_FIELDS), async (request) => {
      const { account } = auth.signedIn(request);
      const change = validateProfileChange(services, account, request.body);
      const { code, depositShow } = request.body;
      const codeSubject = { mail: account.mail, purpose: 'nick', account: account.id } as const;
      if (change.renamed_at) {
        if (!code) return askForCode(services, codeSubject, request);
        codes.check(codeSubject, code, getClientInfo(request));
      }
      const hadDeposit = profiles.of(account.id).deposit_usd !== null;
      profiles.change(account.id, change);
      if (change.renamed_at) codes.spend(codeSubject);
      if (hadDeposit && depositShow === false) truncateJournal(services.db);
      return recordOf(services, account);
    });

    api.post('/profile/avatar', PHOTO, async (request) => {
      const { account } = auth.signedIn(request);
      const photo = parseJpeg(request.body.image, PHOTO_SIDE);
      postingRules.count(account, 'photo');
      profiles.setPhoto(account.id, photo);
      return recordOf(services, account);
    });

    api.post('/profile/avatar/remove', async (request) => {
      const { account } = auth.signedIn(request);
      profiles.setPhoto(account.id, null);
      return recordOf(services, account);
    });
  };
}
