/**
 * The settings: a home page with a search, and a page for each group. The rooms of this floor:
 *
 * - `frame`: the home page, the search, and what every page shares
 * - `pages`, `money`: the groups' pages
 * - `conditions`: what the server's owner lets people see · `notices`: what the owner tells them
 * - `update`: a newer build is found and installed · `release-notes`: what it brought
 */
import { views } from '../app/views';
import { QZ } from '../foundation/qz';
import { GROUPS } from './frame/groups';
import { createHomePage, type SettingsPages } from './frame/home';
import { createSettingsView } from './frame/page';
import { money } from './money/page';
import { about } from './pages/about';
import { account, security } from './pages/account';
import { look } from './pages/look';
import { portfolio } from './pages/portfolio';
import { quotes } from './pages/quotes';

const PAGES: SettingsPages = { account, look, money, quotes, portfolio, security, about };

views['settings'] = createSettingsView(createHomePage(PAGES));
for (const { id } of GROUPS) views[`set-${id}` as const] = createSettingsView(PAGES[id]);
QZ.settingsGroups = GROUPS;
