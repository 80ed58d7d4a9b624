/** Describes reports and appeals for an admin, in e-mails and on the console. */
import { getMediaUrlPath } from '../../media/media-store';
import { toSingleLine } from '../../requests/kit/user-text';
import type { CommunityStores } from '../community-stores';
import type { Ban } from './bans';
import type { ReportTarget } from './reports';

/**
 * Returns how an admin refers to reported content in a command: by the number of a post or reply, or by the name of a
 * profile.
 */
export function formatReportTargetForAdminCommand(
  { profiles }: CommunityStores,
  { record, profile }: ReportTarget,
): string {
  return record ? String(record) : profiles.getProfile(profile ?? '').nick;
}

/** Returns the user's name, or the account's id if there is none. */
export function getDisplayName({ profiles }: CommunityStores, accountId: string): string {
  return profiles.getProfile(accountId).nick || accountId;
}

function describeContent(data: CommunityStores, target: ReportTarget): { what: string; text: string } {
  const record = target.record ? data.records.findById(target.record) : undefined;
  if (!record) {
    const { account, about, photo } = data.profiles.getProfile(target.profile ?? '');
    return { what: 'profile', text: photo ? `${about} /v1/avatars/${account}/${photo}` : about };
  }
  const kind = record.parent ? `reply to ${record.parent}` : 'post';
  const pictures = data.files.listByOwner({ record: record.id }).map(getMediaUrlPath);
  return {
    what: `${kind} in ${record.feed} by ${getDisplayName(data, record.account)}`,
    text: [record.title && `${record.title}:`, record.text, ...pictures].join(' '),
  };
}

export function formatReportedContentForAdmin(data: CommunityStores, target: ReportTarget): string {
  const { what, text } = describeContent(data, target);
  const reasons = data.reports.listReasons(target).join(', ');
  const facts = [what, data.reports.isHidden(target) && 'hidden', reasons && `reported as ${reasons}`];
  return `${formatReportTargetForAdminCommand(data, target)}  ${facts.filter(Boolean).join('; ')}\n  > ${toSingleLine(text)}`;
}

export function formatBanEnd({ until }: Pick<Ban, 'until'>): string {
  return until === null ? 'for ever' : `until ${new Date(until).toISOString().slice(0, 10)}`;
}

export function formatAppealForAdmin(data: CommunityStores, ban: Ban): string {
  return `${getDisplayName(data, ban.account)}  banned ${formatBanEnd(ban)}: ${ban.reason}\n  > ${toSingleLine(ban.appeal ?? '')}`;
}
