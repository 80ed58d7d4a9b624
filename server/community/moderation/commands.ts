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

type Work = (square: CommunityData & DatabaseHandle, words: readonly string[]) => string[];

function command(takes: string, does: string, work: Work): AdminCommand {
  return {
    parameters: takes,
    description: does,
    run: (store, words) => work({ ...store, ...openCommunityData(store) }, words),
  };
}

function targetOf(square: CommunityData & DatabaseHandle, typed = ''): Target {
  if (!/^\d+$/.test(typed)) return { profile: resolveAccountId(square, typed) };
  const record = square.records.byId(typed);
  if (!record) throw new AdminCommandError(`There is no record ${typed}`);
  return { record: record.id };
}

function settle(hidden: boolean): Work {
  return (square, [typed]) => {
    const target = targetOf(square, typed);
    square.reports.settle(target, hidden);
    return [hidden ? 'Hidden:' : 'Shown again:', formatReport(square, target)];
  };
}

function answer(accepted: boolean): Work {
  return (square, [person, ...words]) => {
    const [account, text] = [resolveAccountId(square, person), words.join(' ') || null];
    if (!square.bans.current(account)?.appeal) throw new AdminCommandError(`${person} has appealed no ban`);
    if (accepted) square.bans.lift(account, text);
    else square.bans.reject(account, text);
    return [accepted ? `${person} may write again.` : `${person} stays banned.`];
  };
}

function endOf(days = ''): number | null {
  if (days === 'forever') return null;
  if (!/^[1-9]\d{0,3}$/.test(days))
    throw new AdminCommandError(`A ban lasts a number of days or "forever", not "${days}"`);
  return Date.now() + Number(days) * DAY;
}

export const MODERATION_COMMANDS: AdminCommands = {
  reports: command('', 'lists what was reported and waits for you', (square) =>
    square.reports.waiting().map((target) => formatReport(square, target)),
  ),
  hidden: command('', 'lists all that is hidden', (square) =>
    square.reports.hidden().map((target) => formatReport(square, target)),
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
    (square, words) => {
      const [person, days, ...reason] = words;
      const until = endOf(days);
      square.bans.impose(resolveAccountId(square, person), until, reason.join(' '));
      return [`${person} is banned ${formatBanTerm({ until })}.`];
    },
  ),
  unban: command('<person>', 'ends the ban', (square, [person]) => {
    const account = resolveAccountId(square, person);
    if (!square.bans.current(account)) throw new AdminCommandError(`${person} isn't banned`);
    square.bans.lift(account);
    return [`${person} may write again.`];
  }),
  appeals: command('', 'lists the appeals that wait for an answer', (square) =>
    square.bans.listAppealed().map((ban) => formatAppeal(square, ban)),
  ),
  accept: command('<person> [answer]', 'answers an appeal and ends the ban', answer(true)),
  reject: command('<person> [answer]', 'answers an appeal and leaves the ban', answer(false)),
  news: command('', 'lists the latest news with their numbers', ({ records }) =>
    records
      .latestNews(LISTED_NEWS)
      .map(({ id, important, title }) => `${id}  ${important ? 'important: ' : ''}${toSingleLine(title)}`),
  ),
  important: command('<record> [off]', 'marks news as important', (square, [typed = '', off]) => {
    const news = square.records.byId(typed);
    if (news?.feed !== 'news' || news.parent) throw new AdminCommandError(`${typed} is no item of the news`);
    square.records.mark(news.id, 'important', off !== 'off');
    return [off === 'off' ? 'No longer important.' : 'Marked as important.'];
  }),
};
