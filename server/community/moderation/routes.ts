/** The HTTP routes to report content and to appeal against a ban. Admins decide about both with `npm run admin`. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { MAX_LENGTH, MIN_LENGTH } from '../../../src/community/rules/limits';
import { REPORT_REASONS } from '../../../src/community/rules/report-reasons';
import type { AppealState } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { OptionalOrNull, createBodyValidationOptions } from '../../requests/kit/body';
import { HttpError } from '../../requests/kit/http-error';
import { parseUserText } from '../../requests/kit/user-text';
import type { CommunityServices } from '../services';
import { getRawFeedRecordParams, POST_ROUTE, requirePostOrReply } from '../feeds/record-params';
import { requireCommunityMember } from '../profiles/public-routes';
import {
  formatAppealForAdmin,
  formatReportTargetForAdminCommand,
  getDisplayName,
  formatReportedContentForAdmin,
} from './format-cases';
import type { ReportTarget } from './reports';

const REASON_IDS = REPORT_REASONS.map(([id]) => id);
const REPORT_BODY = createBodyValidationOptions({
  reason: Type.Enum(REASON_IDS),
  commentId: OptionalOrNull(Type.String()),
});

function notifyAdminsOfHidden(services: CommunityServices, target: ReportTarget): void {
  const targetId = formatReportTargetForAdminCommand(services, target);
  const owner = target.record ? { record: target.record } : { profile: target.profile ?? '' };
  void services.mailer.sendToAdmins({
    subject: 'Jovimar: hidden after reports',
    text: `${formatReportedContentForAdmin(services, target)}\n\nnpm run admin restore ${targetId}\nnpm run admin hide ${targetId}`,
    // The pictures are attached, because the server no longer returns hidden pictures under their usual paths.
    pictures: services.files
      .listByOwner(owner)
      .map(({ id, size }) => Buffer.concat([...services.files.read(id, 0, size)])),
  });
}

function addReport(
  services: CommunityServices,
  reporter: Account,
  author: string,
  target: ReportTarget,
  reason: string,
) {
  services.postingRules.checkNotBanned(reporter);
  if (author === reporter.id) throw new HttpError(403, 'own', 'This is your own');
  services.postingRules.countAction(reporter, 'report');
  if (services.reports.add(target, reporter.id, reason)) notifyAdminsOfHidden(services, target);
  return { hidden: services.reports.isHidden(target) };
}

function getAppealState({ bans }: CommunityServices, { id }: Account): AppealState {
  const [ban, last] = [bans.findActive(id), bans.findLatest(id)];
  // After a ban has ended, only an accepted appeal is still shown.
  const { appeal, status, answer } = ban ?? (last?.status === 'accepted' ? last : {});
  const until = ban?.until ? new Date(ban.until).toISOString() : null;
  return {
    banned: ban ? { reason: ban.reason, until, forever: !until } : null,
    appeal: appeal && status ? { status, text: appeal, ...(answer && { answer }) } : null,
    can: ban !== undefined && !appeal,
  };
}

export function reportAndAppealRoutes(services: CommunityServices): FastifyPluginAsyncTypebox {
  const { auth, records, bans, mailer } = services;
  return async (api) => {
    api.post(`${POST_ROUTE}/report`, REPORT_BODY, async (request) => {
      const { account } = auth.requireSignedIn(request);
      const record = requirePostOrReply(records, { ...getRawFeedRecordParams(request), cid: request.body.commentId });
      return addReport(services, account, record.account, { record: record.id }, request.body.reason);
    });

    api.post('/users/:id/report', REPORT_BODY, async (request) => {
      const { account } = auth.requireSignedIn(request);
      const { id } = requireCommunityMember(services, request);
      return addReport(services, account, id, { profile: id }, request.body.reason);
    });

    api.get('/appeal', async (request) => getAppealState(services, auth.requireSignedIn(request).account));

    api.post('/appeal', createBodyValidationOptions({ text: Type.String() }), async (request) => {
      const { id } = auth.requireSignedIn(request).account;
      const ban = bans.findActive(id);
      if (!ban) throw new HttpError(409, 'not_banned', 'This account may write');
      const appeal = parseUserText(request.body.text, MIN_LENGTH.appeal, MAX_LENGTH.appeal);
      // The device has repeated a request whose response was lost.
      if (ban.appeal === appeal) return {};
      if (ban.appeal) throw new HttpError(409, 'appeal_exists', 'This ban was appealed already');
      bans.saveAppeal(id, appeal);
      const commands = ['accept', 'reject'].map(
        (word) => `npm run admin ${word} ${getDisplayName(services, id)} "your answer"`,
      );
      void mailer.sendToAdmins({
        subject: 'Jovimar: an appeal',
        text: `${formatAppealForAdmin(services, { ...ban, appeal })}\n\n${commands.join('\n')}`,
      });
      return {};
    });
  };
}
