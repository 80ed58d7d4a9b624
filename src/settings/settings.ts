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
import { moneySettingsPage } from './money/page';
import { aboutSettingsPage } from './pages/about';
import { accountSettingsPage, securitySettingsPage } from './pages/account';
import { appearanceSettingsPage } from './pages/look';
import { portfolioSettingsPage } from './pages/portfolio';
import { quotesSettingsPage } from './pages/quotes';

const PAGES: SettingsPages = {
  account: accountSettingsPage,
  look: appearanceSettingsPage,
  money: moneySettingsPage,
  quotes: quotesSettingsPage,
  portfolio: portfolioSettingsPage,
  security: securitySettingsPage,
  about: aboutSettingsPage,
};

views['settings'] = createSettingsView(createSettingsHomePage(PAGES));
for (const { id } of SETTINGS_GROUPS) views[`set-${id}` as const] = createSettingsView(PAGES[id]);
QZ.settingsGroups = SETTINGS_GROUPS;
