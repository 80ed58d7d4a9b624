/** One's own profile. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import type { CodeAnswer, ProfileRecord } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/records';
import { withErrorCode, withBodySchema } from '../../requests/kit/body';
import { callerOf } from '../../requests/kit/caller';
import { truncateJournal } from '../../database/prepared';
import { masked } from '../../letters/address';
import type { Claim } from '../../letters/codes';
import { readJpeg } from '../../media/jpeg';
import type { CommunityServices } from '../services';
import { changeOf, nameLockedUntil, SENT_PROFILE } from './changes';
import { cardOf } from './shown';

const PHOTO_SIDE = 512;
const PHOTO = { ...withBodySchema({ image: Type.String(withErrorCode('bad_image')) }), bodyLimit: 2 * 1024 * 1024 };

function recordOf({ profiles, bans, people }: CommunityServices, account: Account): ProfileRecord {
  const profile = profiles.of(account.id);
  const ban = bans.current(account.id);
  const until = nameLockedUntil(profile);
  return {
    ...cardOf(profile, account),
    // The editor holds the look as it was chosen, also while it isn't shown.
    badge: profile.badge,
    glow: profile.glow,
    ...(until && { nickChangeAfter: new Date(until).toISOString() }),
    banned: ban ? { reason: ban.reason } : null,
    appealAccepted: bans.liftedLately(account.id),
    depositShow: profile.deposit_show > 0,
    stats: { rating: profile.rating },
    user: people.user(account),
  };
}

async function askForCode({ codes }: CommunityServices, claim: Claim, request: FastifyRequest): Promise<CodeAnswer> {
  if (!codes.wait(claim)) await codes.send(claim, callerOf(request));
  return { codeRequired: true, email: masked(claim.mail), retryAfter: codes.wait(claim) };
}

export function ownProfile(desk: CommunityServices): FastifyPluginAsyncTypebox {
  const { people, profiles, codes, manners } = desk;
  return async (api) => {
    api.get('/profile', async (request) => recordOf(desk, people.signedIn(request).account));

    api.put('/profile', withBodySchema(SENT_PROFILE), async (request) => {
      const { account } = people.signedIn(request);
      const change = changeOf(desk, account, request.body);
      const { code, depositShow } = request.body;
      const claim = { mail: account.mail, purpose: 'nick', account: account.id } as const;
      if (change.renamed_at) {
        if (!code) return askForCode(desk, claim, request);
        codes.check(claim, code, callerOf(request));
      }
      const hadDeposit = profiles.of(account.id).deposit_usd !== null;
      profiles.change(account.id, change);
      if (change.renamed_at) codes.spend(claim);
      if (hadDeposit && depositShow === false) truncateJournal(desk.db);
      return recordOf(desk, account);
    });

    api.post('/profile/avatar', PHOTO, async (request) => {
      const { account } = people.signedIn(request);
      const photo = readJpeg(request.body.image, PHOTO_SIDE);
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
