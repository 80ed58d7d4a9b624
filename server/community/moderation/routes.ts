/** Paths for reports and appeals. Decisions are only possible with `npm run admin`. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { MAX_LENGTH, MIN_LENGTH } from '../../../src/community/rules/limits';
import { REPORT_REASONS } from '../../../src/community/rules/reasons';
import type { AppealState } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { OptionalOrNull, withBodySchema } from '../../requests/kit/body';
import { HttpError } from '../../requests/kit/http-error';
import { validateTextLength } from '../../requests/kit/typed-text';
import type { CommunityServices } from '../services';
import { getRecordParams, POST_ROUTE, requireFeedRecord } from '../feeds/record-params';
import { requireMember } from '../profiles/public-routes';
import { formatAppeal, formatTargetId, getDisplayName, formatReport } from './format';
import type { Target } from './reports';

const REASONS = REPORT_REASONS.map(([id]) => id);
const REPORT = withBodySchema({ reason: Type.Enum(REASONS), commentId: OptionalOrNull(Type.String()) });

function tellOfHidden(desk: CommunityServices, target: Target): void {
  const handle = formatTargetId(desk, target);
  const owner = target.record ? { record: target.record } : { profile: target.profile ?? '' };
  void desk.post.toAdmins({
    subject: 'Jovimar: hidden after reports',
    text: `${formatReport(desk, target)}\n\nnpm run admin restore ${handle}\nnpm run admin hide ${handle}`,
    // The pictures are attached, because the paths of hidden ones no longer return them.
    pictures: desk.files.of(owner).map(({ id, size }) => Buffer.concat([...desk.files.read(id, 0, size)])),
  });
}

function report(desk: CommunityServices, reporter: Account, author: string, target: Target, reason: string) {
  desk.manners.refuseBanned(reporter);
  if (author === reporter.id) throw new HttpError(403, 'own', 'This is your own');
  desk.manners.count(reporter, 'report');
  if (desk.reports.file(target, reporter.id, reason)) tellOfHidden(desk, target);
  return { hidden: desk.reports.isHidden(target) };
}

function appealState({ bans }: CommunityServices, { id }: Account): AppealState {
  const [ban, last] = [bans.current(id), bans.last(id)];
  // After a ban has ended, only an accepted appeal is still shown.
  const { appeal, status, answer } = ban ?? (last?.status === 'accepted' ? last : {});
  const until = ban?.until ? new Date(ban.until).toISOString() : null;
  return {
    banned: ban ? { reason: ban.reason, until, forever: !until } : null,
    appeal: appeal && status ? { status, text: appeal, ...(answer && { answer }) } : null,
    can: ban !== undefined && !appeal,
  };
}

export function reportAndAppealRoutes(desk: CommunityServices): FastifyPluginAsyncTypebox {
  const { people, records, bans, post } = desk;
  return async (api) => {
    api.post(`${POST_ROUTE}/report`, REPORT, async (request) => {
      const { account } = people.signedIn(request);
      const record = requireFeedRecord(records, { ...getRecordParams(request), cid: request.body.commentId });
      return report(desk, account, record.account, { record: record.id }, request.body.reason);
    });

    api.post('/users/:id/report', REPORT, async (request) => {
      const { account } = people.signedIn(request);
      const { id } = requireMember(desk, request);
      return report(desk, account, id, { profile: id }, request.body.reason);
    });

    api.get('/appeal', async (request) => appealState(desk, people.signedIn(request).account));

    api.post('/appeal', withBodySchema({ text: Type.String() }), async (request) => {
      const { id } = people.signedIn(request).account;
      const ban = bans.current(id);
      if (!ban) throw new HttpError(409, 'not_banned', 'This account may write');
      const appeal = validateTextLength(request.body.text, MIN_LENGTH.appeal, MAX_LENGTH.appeal);
      if (ban.appeal) throw new HttpError(409, 'appeal_exists', 'This ban was appealed already');
      bans.appeal(id, appeal);
      const ways = ['accept', 'reject'].map(
        (word) => `npm run admin ${word} ${getDisplayName(desk, id)} "your answer"`,
      );
      void post.toAdmins({
        subject: 'Jovimar: an appeal',
        text: `${formatAppeal(desk, { ...ban, appeal })}\n\n${ways.join('\n')}`,
      });
      return {};
    });
  };
}
