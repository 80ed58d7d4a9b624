/** The settings pages of the account and of its security. Their contents come from the account's own modules. */
import { cloud } from '../../account/cloud';
import { cloudForms } from '../../account/cloud-sheets/forms';
import {
  renderSecurityCards,
  handleSecurityPageClick,
  refreshSecurityData,
  renderSecurityPage,
} from '../../account/security';
import { server } from '../../account/server';
import type { AccountState } from '../../account/session/recent-sign-ins';
import { app } from '../../app/app';
import { openProfileOrSignIn } from '../../app/frame/side-menu-items';
import { on } from '../../foundation/bus';
import { html } from '../../foundation/text/markup';
import { ignoreFailure } from '../../foundation/time/waiting';
import { renderAccountCard } from '../frame/account-card';
import { isSignedIn } from '../frame/groups';
import { redrawSettingsPage, type SettingsPage } from '../frame/page';

/** The account's data from the last response of the server. */
let accountState: AccountState | null = null;
/** Counts changes of the account, so that a response about the former account isn't shown. */
let changeCount = 0;

function closeAccountPage(): void {
  if (app.view === 'set-account') app.go('settings', { dir: -1 });
}

async function fetchAccountState(): Promise<void> {
  const countBefore = changeCount;
  const state = await server.me();
  if (countBefore !== changeCount) return;
  accountState = state;
  if (app.view === 'set-account') redrawSettingsPage();
}

on('server:account', () => {
  accountState = null;
  changeCount++;
  if (!isSignedIn()) closeAccountPage();
});

export const accountSettingsPage: SettingsPage = {
  // A signed-out user can only get here through an old address. The page then shows the card to sign in.
  renderMarkup: () =>
    html`<div class="setting-cols">${
      isSignedIn()
        ? html`<div class="win"><section class="card settings" id="acc-page">${cloudForms.account.html(accountState)}</section></div>`
        : renderAccountCard()
    }</div>`,
  onOpened() {
    if (!isSignedIn()) return;
    ignoreFailure(cloud.check());
    ignoreFailure(fetchAccountState());
  },
  handlePageClick: (event) => cloudForms.account.click(event, closeAccountPage),
  actions: { account: openProfileOrSignIn },
  redrawEvents: ['cloud', 'server:account'],
};

export const securitySettingsPage: SettingsPage = {
  renderMarkup: renderSecurityPage,
  renderMarkupForSearch: renderSecurityCards,
  onOpened: refreshSecurityData,
  handlePageClick: handleSecurityPageClick,
};
