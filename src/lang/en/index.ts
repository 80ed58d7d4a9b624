/**
 * Registers the English texts. They must be there before any other language, because the translations are looked up by
 * the English text.
 */
import { i18n } from '../../foundation/i18n';
import account from './account';
import alerts from './alerts';
import analytics from './analytics';
import app from './app';
import bots from './bots';
import charts from './charts';
import cloud from './cloud';
import common from './common';
import currencies from './currencies';
import diary from './diary';
import drawings from './drawings';
import excel from './excel';
import feeds from './feeds';
import football from './football';
import forms from './forms';
import foundation from './foundation';
import holdings from './holdings';
import indicators from './indicators';
import library from './library';
import linked from './linked';
import linkedSheets from './linked-sheets';
import market from './market';
import markets from './markets';
import paper from './paper';
import petersburg from './petersburg';
import portfolios from './portfolios';
import profile from './profile';
import ranks from './ranks';
import security from './security';
import settings from './settings';
import setup from './setup';
import signIn from './sign-in';
import staking from './staking';
import themes from './themes';
import themesPage from './themes-page';
import tradeCard from './trade-card';
import views from './views';
import workspace from './workspace';
import weather from './weather';

// Hands each area's table of Russian keys and English values to i18n under 'en'. The work happens
// as a side effect of importing this module, which exports nothing, so it has to be imported
// before anything that relies on the English texts. A new area needs two edits, an import above
// and an entry in this list; with the import alone its texts would never be registered. The areas
// are added one at a time in list order, so if two of them held the same Russian key, the later
// one would reach i18n second. Keeping keys distinct between areas avoids depending on that order.
for (const area of [
  account,
  alerts,
  analytics,
  app,
  bots,
  charts,
  cloud,
  common,
  currencies,
  diary,
  drawings,
  excel,
  feeds,
  football,
  forms,
  foundation,
  holdings,
  indicators,
  library,
  linked,
  linkedSheets,
  market,
  markets,
  paper,
  petersburg,
  portfolios,
  profile,
  ranks,
  security,
  settings,
  setup,
  signIn,
  staking,
  themes,
  themesPage,
  tradeCard,
  views,
  workspace,
  weather,
])
  i18n.add('en', area);
