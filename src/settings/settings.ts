/**
 * The settings: a home page with a search, and a page for each group of settings.
 *
 * - `frame`: the home page, the search, and what all pages share
 * - `pages`, `money`: the pages of the groups
 * - `conditions`: what the server's owner shows to users
 * - `notices`: maintenance, announcements and other notices
 * - `update`: finds and installs new versions
 * - `release-notes`: the changes of each version
 */
import { views } from '../app/views';
import { QZ } from '../foundation/qz';
import { SETTINGS_GROUPS } from './frame/groups';
import { createSettingsHomePage, type SettingsPages } from './frame/home';
import { createSettingsView } from './frame/page';
import { money } from './money/page';
import { about } from './pages/about';
import { account, security } from './pages/account';
import { look } from './pages/look';
import { portfolio } from './pages/portfolio';
import { quotes } from './pages/quotes';

const PAGES: SettingsPages = { account, look, money, quotes, portfolio, security, about };

views['settings'] = createSettingsView(createSettingsHomePage(PAGES));
for (const { id } of SETTINGS_GROUPS) views[`set-${id}` as const] = createSettingsView(PAGES[id]);
QZ.settingsGroups = SETTINGS_GROUPS;
