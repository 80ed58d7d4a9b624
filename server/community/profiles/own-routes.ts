/** The HTTP routes with which users read and change their own profile, including its photo. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import type { CodeRequiredResponse, ProfileRecord } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { createInvalidFieldErrorOption, createBodyValidationOptions } from '../../requests/kit/body';
import { getClientInfo } from '../../requests/kit/client-info';
import { truncateWriteAheadLog } from '../../database/statement-cache';
import { maskEmailAddress } from '../../email/address';
import type { CodeSubject } from '../../email/email-codes';
import { parseJpeg } from '../../media/jpeg';
import type { CommunityServices } from '../services';
import { parseProfileChange, getNextNameChangeTime, PROFILE_FIELDS } from './parse-profile-change';
import { toProfileCard } from './profile-card';

const MAX_PHOTO_SIZE = 512;
const PHOTO_OPTIONS = {
  ...createBodyValidationOptions({ image: Type.String(createInvalidFieldErrorOption('bad_image')) }),
  bodyLimit: 2 * 1024 * 1024,
};

function toProfileRecord({ profiles, bans, auth }: CommunityServices, account: Account): ProfileRecord {
  const profile = profiles.getProfile(account.id);
  const ban = bans.findActive(account.id);
  const until = getNextNameChangeTime(profile);
  return {
    ...toProfileCard(profile, account),
    // The profile editor gets the chosen badge and highlight, even while a negative rating hides them from others.
    badge: profile.badge,
    glow: profile.glow,
    ...(until && { nickChangeAfter: new Date(until).toISOString() }),
    banned: ban ? { reason: ban.reason } : null,
    appealAccepted: bans.wasLiftedRecently(account.id),
    depositShow: profile.deposit_show > 0,
    stats: { rating: profile.rating },
    user: auth.toUser(account),
  };
}

async function requestCode(
  { codes }: CommunityServices,
  codeSubject: CodeSubject,
  request: FastifyRequest,
): Promise<CodeRequiredResponse> {
  if (!codes.getRetryAfter(codeSubject)) await codes.send(codeSubject, getClientInfo(request));
  return {
    codeRequired: true,
    email: maskEmailAddress(codeSubject.mail),
    retryAfter: codes.getRetryAfter(codeSubject),
  };
}

export function ownProfileRoutes(services: CommunityServices): FastifyPluginAsyncTypebox {
  const { auth, profiles, codes, postingRules } = services;
  return async (api) => {
    api.get('/profile', async (request) => toProfileRecord(services, auth.requireSignedIn(request).account));

    api.put('/profile', createBodyValidationOptions(PROFILE_FIELDS), async (request) => {
      const { account } = auth.requireSignedIn(request);
      const change = parseProfileChange(services, account, request.body);
      const { code, depositShow } = request.body;
      const codeSubject = { mail: account.mail, purpose: 'nick', account: account.id } as const;
      if (change.renamed_at) {
        if (!code) return requestCode(services, codeSubject, request);
        codes.check(codeSubject, code, getClientInfo(request));
      }
      const hadDeposit = profiles.getProfile(account.id).deposit_usd !== null;
      profiles.change(account.id, change);
      if (change.renamed_at) codes.markUsed(codeSubject);
      if (hadDeposit && depositShow === false) truncateWriteAheadLog(services.db);
      return toProfileRecord(services, account);
    });

    api.post('/profile/avatar', PHOTO_OPTIONS, async (request) => {
      const { account } = auth.requireSignedIn(request);
      const photo = parseJpeg(request.body.image, MAX_PHOTO_SIZE);
      postingRules.countAction(account, 'photo');
      profiles.setPhoto(account.id, photo);
      return toProfileRecord(services, account);
    });

    api.post('/profile/avatar/remove', async (request) => {
      const { account } = auth.requireSignedIn(request);
      profiles.setPhoto(account.id, null);
      return toProfileRecord(services, account);
    });
  };
}
