/** The settings pages of the account and of its security. Their contents come from the account's own modules. */
import { cloud } from '../../account/cloud';
import { cloudForms } from '../../account/cloud-sheets/forms';
import { securityCards, securityClick, refreshSecurityData, securityPage } from '../../account/security';
import { server } from '../../account/server';
import type { AccountState } from '../../account/session/recent-sign-ins';
import { app } from '../../app/app';
import { openProfileOrSignIn } from '../../app/frame/side-menu-items';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { ignoreFailure } from '../../foundation/time/waiting';
import { accountCard } from '../frame/account-card';
import { signedIn } from '../frame/groups';
import { redraw, type SettingsPage } from '../frame/page';

/** The account's data from the last response of the server. */
let accMe: AccountState | null = null;
/** Counts changes of the account, so that a response about the former account isn't shown. */
let changes = 0;

function leave(): void {
  if (app.view === 'set-account') app.go('settings', { dir: -1 });
}

async function askAbout(): Promise<void> {
  const countBefore = changes;
  const state = await server.me();
  if (countBefore !== changes) return;
  accMe = state;
  if (app.view === 'set-account') redraw();
}

QZ.on('server:account', () => {
  accMe = null;
  changes++;
  if (!signedIn()) leave();
});

export const account: SettingsPage = {
  // Without an account, only an old address leads to this page, so it shows the card to sign in.
  markup: () =>
    html`<div class="setting-cols">${
      signedIn()
        ? html`<div class="win"><section class="card settings" id="acc-page">${cloudForms.account.html(accMe)}</section></div>`
        : accountCard()
    }</div>`,
  onOpened() {
    if (!signedIn()) return;
    ignoreFailure(cloud.check());
    ignoreFailure(askAbout());
  },
  handlePageClick: (event) => cloudForms.account.click(event, leave),
  actions: { account: openProfileOrSignIn },
  redrawEvents: ['cloud', 'server:account'],
};

export const security: SettingsPage = {
  markup: securityPage,
  markupForSearch: securityCards,
  onOpened: refreshSecurityData,
  handlePageClick: securityClick,
};
