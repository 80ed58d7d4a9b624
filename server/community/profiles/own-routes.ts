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

function recordOf({ profiles, bans, people }: CommunityServices, account: Account): ProfileRecord {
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
    user: people.user(account),
  };
}

async function askForCode(
  { codes }: CommunityServices,
  claim: CodeSubject,
  request: FastifyRequest,
): Promise<CodeAnswer> {
  if (!codes.wait(claim)) await codes.send(claim, getClientInfo(request));
  return { codeRequired: true, email: maskEmailAddress(claim.mail), retryAfter: codes.wait(claim) };
}

export function ownProfileRoutes(desk: CommunityServices): FastifyPluginAsyncTypebox {
  const { people, profiles, codes, manners } = desk;
  return async (api) => {
    api.get('/profile', async (request) => recordOf(desk, people.signedIn(request).account));

    api.put('/profile', withBodySchema(PROFILE_FIELDS), async (request) => {
      const { account } = people.signedIn(request);
      const change = validateProfileChange(desk, account, request.body);
      const { code, depositShow } = request.body;
      const claim = { mail: account.mail, purpose: 'nick', account: account.id } as const;
      if (change.renamed_at) {
        if (!code) return askForCode(desk, claim, request);
        codes.check(claim, code, getClientInfo(request));
      }
      const hadDeposit = profiles.of(account.id).deposit_usd !== null;
      profiles.change(account.id, change);
      if (change.renamed_at) codes.spend(claim);
      if (hadDeposit && depositShow === false) truncateJournal(desk.db);
      return recordOf(desk, account);
    });

    api.post('/profile/avatar', PHOTO, async (request) => {
      const { account } = people.signedIn(request);
      const photo = parseJpeg(request.body.image, PHOTO_SIDE);
      manners.count(account, 'photo');
      profiles.setPhoto(account.id, photo);
      return recordOf(desk, account);
    });

    api.post('/profile/avatar/remove', async (request) => {
      const { account } = people.signedIn(request);
      profiles.setPhoto(account.id, null);
      return recordOf(desk, account);
    });
  };
}
