/** The security page of the settings: the app's lock, the account's protection and the official contacts. */
import { renderSettingColumns } from '../app/kit/setting-rows';
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import type { Markup } from '../foundation/text/markup';
import { findClickHandler, type ClickHandlers } from '../foundation/ui/click-delegation';
import { isUserSignedIn } from './client/account-record';
import { lockCard, lockClickHandlers } from './security/app-lock';
import { renderSecurityCard, redrawSecurityPage } from './security/cards';
import { openEndToEndEncryptionSheet } from './security/e2e-sheet';
import {
  copyContactEmailAddress,
  renderOfficialContactCards,
  getOfficialTelegramHandle,
} from './security/official-contacts';
import { e2eCard, securityData, totpCard } from './security/protection';
import {
  confirmAndEndSession,
  confirmAndEndOtherSessions,
  loadSessionsIfNeeded,
  sessionsData,
  sessionsCard,
  changeSessionInactivityTimeout,
} from './security/sessions';
import {
  openTelegramHandle,
  telegramCard,
  openTelegramLinkSheet,
  telegramData,
  confirmAndUnlinkTelegram,
} from './security/telegram';
import { openTotpDisableSheet, openTotpSetupSheet } from './security/totp-sheets';
import { openAccountPageOrSignIn } from './sheets/sign-in';
import './security/security.css';
import { vibrate } from '../foundation/ui/elements';

const CLICK_HANDLERS: ClickHandlers = {
  ...lockClickHandlers,
  secacc: () => openAccountPageOrSignIn(),
  sectotpon: openTotpSetupSheet,
  sectotpoff: openTotpDisableSheet,
  sece2e: () => openEndToEndEncryptionSheet(!securityData.data?.e2e),
  sesend: confirmAndEndSession,
  sesothers: confirmAndEndOtherSessions,
  sesttl: (days) => changeSessionInactivityTimeout(Number(days)),
  tgon: openTelegramLinkSheet,
  tgoff: confirmAndUnlinkTelegram,
  tgopen: () => openTelegramHandle(telegramData.data?.bot),
  offopen(which) {
    vibrate();
    openTelegramHandle(getOfficialTelegramHandle(which));
  },
  offcopy: copyContactEmailAddress,
};

/**
 * Returns all cards, filled with the data loaded so far. Doesn't load the account's data, because the search in the
 * settings also uses this function.
 */
export function renderSecurityCards(): Markup {
  if (!isUserSignedIn())
    return renderSettingColumns(renderOfficialContactCards(), [lockCard, totpCard].map(renderSecurityCard));
  return renderSettingColumns(
    [...renderOfficialContactCards(), renderSecurityCard(lockCard)],
    [totpCard, telegramCard, sessionsCard, e2eCard].map(renderSecurityCard),
  );
}

/** Returns the page and loads data that the cards still need. */
export function renderSecurityPage(): Markup {
  if (isUserSignedIn()) {
    securityData.loadIfMissing();
    telegramData.loadIfMissing();
    loadSessionsIfNeeded();
  }
  return renderSecurityCards();
}

/** Loads the data of all cards again, because another device may have changed them. */
export function refreshSecurityData(): void {
  if (!isUserSignedIn()) return;
  for (const serverData of [securityData, telegramData, sessionsData]) serverData.refresh();
}

/** Handles a click on the security page. Returns whether the click was on one of the page's buttons. */
export function handleSecurityPageClick(event: MouseEvent): boolean {
  const handler = findClickHandler(event, CLICK_HANDLERS);
  handler?.();
  return handler !== null;
}

Object.assign(QZ, { securityPage: renderSecurityPage, securityClick: handleSecurityPageClick });
on('server:account', redrawSecurityPage);
