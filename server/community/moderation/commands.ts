/**
 * Moderation commands of `npm run admin`. An argument that consists only of digits is the number of a post or reply.
 * Any other names a user, by public name, e-mail address or account id.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { type AdminCommand, type AdminCommands, AdminCommandError } from '../../admin/command';
import { resolveAccountId } from '../../admin/resolve-account';
import type { DatabaseHandle } from '../../database/handle';
import { toSingleLine } from '../../requests/kit/user-text';
import { createCommunityStores, type CommunityStores } from '../community-stores';
import { formatAppealForAdmin, formatBanEnd, formatReportedContentForAdmin } from './format-cases';
import type { ReportTarget } from './reports';

const MAX_LISTED_NEWS = 20;

type RunCommand = (data: CommunityStores & DatabaseHandle, args: readonly string[]) => string[];

function createCommand(parameters: string, description: string, work: RunCommand): AdminCommand {
  return {
    parameters,
    description,
    run: (store, args) => work({ ...store, ...createCommunityStores(store) }, args),
  };
}

function findTarget(data: CommunityStores & DatabaseHandle, recordOrName = ''): ReportTarget {
  if (!/^\d+$/.test(recordOrName)) return { profile: resolveAccountId(data, recordOrName) };
  const record = data.records.findById(recordOrName);
  if (!record) throw new AdminCommandError(`There is no record ${recordOrName}`);
  return { record: record.id };
}

function createSettleCommand(hidden: boolean): RunCommand {
  return (data, [recordOrName]) => {
    const target = findTarget(data, recordOrName);
    data.reports.settle(target, hidden);
    return [hidden ? 'Hidden:' : 'Shown again:', formatReportedContentForAdmin(data, target)];
  };
}

function createAppealAnswer(accepted: boolean): RunCommand {
  return (data, [name, ...args]) => {
    const [account, text] = [resolveAccountId(data, name), args.join(' ') || null];
    if (!data.bans.findActive(account)?.appeal) throw new AdminCommandError(`${name} has appealed no ban`);
    if (accepted) data.bans.lift(account, text);
    else data.bans.rejectAppeal(account, text);
    return [accepted ? `${name} may write again.` : `${name} stays banned.`];
  };
}

function parseBanEnd(days = ''): number | null {
  if (days === 'forever') return null;
  if (!/^[1-9]\d{0,3}$/.test(days))
    throw new AdminCommandError(`A ban lasts a number of days or "forever", not "${days}"`);
  return Date.now() + Number(days) * DAY;
}

export const MODERATION_COMMANDS: AdminCommands = {
  reports: createCommand('', 'lists what was reported and waits for you', (data) =>
    data.reports.listUnsettled().map((target) => formatReportedContentForAdmin(data, target)),
  ),
  hidden: createCommand('', 'lists all that is hidden', (data) =>
    data.reports.listHidden().map((target) => formatReportedContentForAdmin(data, target)),
  ),
  hide: createCommand(
    '<record or person>',
    "hides a record, or a person's photo and text; settles its reports",
    createSettleCommand(true),
  ),
  restore: createCommand(
    '<record or person>',
    "shows it; the same reporters can't hide it again",
    createSettleCommand(false),
  ),
  ban: createCommand(
    '<person> <days or forever> [reason]',
    'stops their posts, replies, reactions and reports',
    (data, args) => {
      const [name, days, ...reason] = args;
      const until = parseBanEnd(days);
      data.bans.add(resolveAccountId(data, name), until, reason.join(' '));
      return [`${name} is banned ${formatBanEnd({ until })}.`];
    },
  ),
  unban: createCommand('<person>', 'ends the ban', (data, [name]) => {
    const account = resolveAccountId(data, name);
    if (!data.bans.findActive(account)) throw new AdminCommandError(`${name} isn't banned`);
    data.bans.lift(account);
    return [`${name} may write again.`];
  }),
  appeals: createCommand('', 'lists the appeals that wait for an answer', (data) =>
    data.bans.listAppealed().map((ban) => formatAppealForAdmin(data, ban)),
  ),
  accept: createCommand('<person> [answer]', 'answers an appeal and ends the ban', createAppealAnswer(true)),
  reject: createCommand('<person> [answer]', 'answers an appeal and leaves the ban', createAppealAnswer(false)),
  news: createCommand('', 'lists the latest news with their numbers', ({ records }) =>
    records
      .listLatestNews(MAX_LISTED_NEWS)
      .map(({ id, important, title }) => `${id}  ${important ? 'important: ' : ''}${toSingleLine(title)}`),
  ),
  important: createCommand('<record> [off]', 'marks news as important', (data, [recordOrName = '', off]) => {
    const news = data.records.findById(recordOrName);
    if (news?.feed !== 'news' || news.parent) throw new AdminCommandError(`${recordOrName} is no item of the news`);
    data.records.setFlag(news.id, 'important', off !== 'off');
    return [off === 'off' ? 'No longer important.' : 'Marked as important.'];
  }),
};
