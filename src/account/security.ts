/** The security page of the settings: the app's lock, the account's protection and the official contacts. */
import { settingColumns } from '../app/kit/setting-rows';
import { QZ } from '../foundation/qz';
import type { Markup } from '../foundation/text/markup';
import { findClickHandler, type ClickHandlers } from '../foundation/ui/click-delegation';
import { signedIn } from './client/account-record';
import { lockCard, lockClickHandlers } from './security/app-lock';
import { cardMarkup, secRedraw } from './security/cards';
import { e2eSheet } from './security/e2e-sheet';
import { copyProjectMail, officialCards, getOfficialTelegramHandle } from './security/official-contacts';
import { e2eCard, securityData, totpCard } from './security/protection';
import {
  confirmAndEndSession,
  endOthers,
  loadSessionsIfNeeded,
  sessionsData,
  sessionsCard,
  setTtl,
} from './security/sessions';
import { openTelegramHandle, tgCard, tgLink, telegramData, tgUnlink } from './security/telegram';
import { totpOff, totpOn } from './security/totp-sheets';
import { accountSheet } from './sheets/sign-in';
import './security/security.css';
import { haptic } from '../foundation/ui/elements';

const PRESSES: ClickHandlers = {
  ...lockClickHandlers,
  secacc: () => accountSheet(),
  sectotpon: totpOn,
  sectotpoff: totpOff,
  sece2e: () => e2eSheet(!securityData.data?.e2e),
  sesend: confirmAndEndSession,
  sesothers: endOthers,
  sesttl: (days) => setTtl(Number(days)),
  tgon: tgLink,
  tgoff: tgUnlink,
  tgopen: () => openTelegramHandle(telegramData.data?.bot),
  offopen(which) {
    haptic();
    openTelegramHandle(getOfficialTelegramHandle(which));
  },
  offcopy: copyProjectMail,
};

/** Returns the cards with the data that are already loaded. */
export function securityCards(): Markup {
  if (!signedIn()) return settingColumns(officialCards(), [lockCard, totpCard].map(cardMarkup));
  return settingColumns(
    [...officialCards(), cardMarkup(lockCard)],
    [totpCard, tgCard, sessionsCard, e2eCard].map(cardMarkup),
  );
}

/** Returns the page and loads data that the cards still need. */
export function securityPage(): Markup {
  if (signedIn()) {
    securityData.need();
    telegramData.need();
    loadSessionsIfNeeded();
  }
  return securityCards();
}

/** Loads the data of all cards again, because another device may have changed them. */
export function refreshSecurityData(): void {
  if (!signedIn()) return;
  for (const serverData of [securityData, telegramData, sessionsData]) serverData.again();
}

/** Handles a click on the page and returns whether it hit one of its buttons. */
export function securityClick(event: MouseEvent): boolean {
  const handler = findClickHandler(event, PRESSES);
  handler?.();
  return handler !== null;
}

Object.assign(QZ, { securityPage, securityClick });
QZ.on('server:account', secRedraw);
