/**
 * Moderation commands of `npm run admin`. A post or reply is given by its number, a user by name; names never begin
 * with a digit.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { type AdminCommand, type AdminCommands, AdminCommandError } from '../../admin/command';
import { resolveAccountId } from '../../admin/resolve-account';
import type { DatabaseHandle } from '../../database/handle';
import { toSingleLine } from '../../requests/kit/typed-text';
import { openCommunityData, type CommunityData } from '../data';
import { formatAppeal, formatBanTerm, formatReport } from './format';
import type { Target } from './reports';

const LISTED_NEWS = 20;

type Work = (data: CommunityData & DatabaseHandle, args: readonly string[]) => string[];

function command(parameters: string, description: string, work: Work): AdminCommand {
  return {
    parameters: parameters,
    description: description,
    run: (store, args) => work({ ...store, ...openCommunityData(store) }, args),
  };
}

function targetOf(data: CommunityData & DatabaseHandle, recordOrName = ''): Target {
  if (!/^\d+$/.test(recordOrName)) return { profile: resolveAccountId(data, recordOrName) };
  const record = data.records.byId(recordOrName);
  if (!record) throw new AdminCommandError(`There is no record ${recordOrName}`);
  return { record: record.id };
}

function settle(hidden: boolean): Work {
  return (data, [recordOrName]) => {
    const target = targetOf(data, recordOrName);
    data.reports.settle(target, hidden);
    return [hidden ? 'Hidden:' : 'Shown again:', formatReport(data, target)];
  };
}

function answer(accepted: boolean): Work {
  return (data, [name, ...args]) => {
    const [account, text] = [resolveAccountId(data, name), args.join(' ') || null];
    if (!data.bans.current(account)?.appeal) throw new AdminCommandError(`${name} has appealed no ban`);
    if (accepted) data.bans.lift(account, text);
    else data.bans.reject(account, text);
    return [accepted ? `${name} may write again.` : `${name} stays banned.`];
  };
}

function endOf(days = ''): number | null {
  if (days === 'forever') return null;
  if (!/^[1-9]\d{0,3}$/.test(days))
    throw new AdminCommandError(`A ban lasts a number of days or "forever", not "${days}"`);
  return Date.now() + Number(days) * DAY;
}

export const MODERATION_COMMANDS: AdminCommands = {
  reports: command('', 'lists what was reported and waits for you', (data) =>
    data.reports.waiting().map((target) => formatReport(data, target)),
  ),
  hidden: command('', 'lists all that is hidden', (data) =>
    data.reports.hidden().map((target) => formatReport(data, target)),
  ),
  hide: command(
    '<record or person>',
    "hides a record, or a person's photo and text; settles its reports",
    settle(true),
  ),
  restore: command('<record or person>', "shows it; the same reporters can't hide it again", settle(false)),
  ban: command(
    '<person> <days or forever> [reason]',
    'stops their posts, replies, reactions and reports',
    (data, args) => {
      const [name, days, ...reason] = args;
      const until = endOf(days);
      data.bans.impose(resolveAccountId(data, name), until, reason.join(' '));
      return [`${name} is banned ${formatBanTerm({ until })}.`];
    },
  ),
  unban: command('<person>', 'ends the ban', (data, [name]) => {
    const account = resolveAccountId(data, name);
    if (!data.bans.current(account)) throw new AdminCommandError(`${name} isn't banned`);
    data.bans.lift(account);
    return [`${name} may write again.`];
  }),
  appeals: command('', 'lists the appeals that wait for an answer', (data) =>
    data.bans.listAppealed().map((ban) => formatAppeal(data, ban)),
  ),
  accept: command('<person> [answer]', 'answers an appeal and ends the ban', answer(true)),
  reject: command('<person> [answer]', 'answers an appeal and leaves the ban', answer(false)),
  news: command('', 'lists the latest news with their numbers', ({ records }) =>
    records
      .latestNews(LISTED_NEWS)
      .map(({ id, important, title }) => `${id}  ${important ? 'important: ' : ''}${toSingleLine(title)}`),
  ),
  important: command('<record> [off]', 'marks news as important', (data, [recordOrName = '', off]) => {
    const news = data.records.byId(recordOrName);
    if (news?.feed !== 'news' || news.parent) throw new AdminCommandError(`${recordOrName} is no item of the news`);
    data.records.mark(news.id, 'important', off !== 'off');
    return [off === 'off' ? 'No longer important.' : 'Marked as important.'];
  }),
};
