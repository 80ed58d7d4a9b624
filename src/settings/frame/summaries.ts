/** Short summaries of the current settings, one line for each group of settings. */
import { cloud } from '../../account/cloud';
import { lock } from '../../account/lock';
import { securityData } from '../../account/security/protection';
import { server } from '../../account/server';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { i18n, T } from '../../foundation/i18n';
import { route } from '../../foundation/network/route';
import { QZ } from '../../foundation/qz';
import type { SettingsGroupId } from './groups';
import { joinWithMiddleDots, formatExchangeRate, getExchangeRateSourceName } from '../texts';
import { getCurrencySign } from '../../foundation/text/money';
import { formatRelativeTime } from '../../foundation/time/date-text';

const ROUTES = { auto: 'Авто', server: 'через сервер', direct: 'напрямую' } as const;

export function getEnabledCloudSyncText(): string {
  const savedAt = cloud.status().savedAt;
  return savedAt ? T('Синхронизировано {t}', { t: formatRelativeTime(savedAt) }) : T('Синхронизация включена');
}

/**
 * The national currencies that the user has chosen for display. `engine.fiatCodes()` also contains the ruble and the
 * currencies of assets, even if they aren't chosen.
 */
export function getNationalDisplayCurrencies(): string[] {
  return engine.fiatCodes().filter((code) => engine.curList().includes(code));
}

function look({ theme, lang, uiScale }: Settings): string {
  return joinWithMiddleDots(
    T(theme === 'light' ? 'Светлая' : theme === 'system' ? 'Системная' : 'Тёмная'),
    T(app.skin().name),
    i18n.LANGS.find(([code]) => code === lang)?.[1] ?? lang,
    `${Math.round((uiScale || 1) * 100)}%`,
  );
}

function money(): string {
  const [code] = getNationalDisplayCurrencies();
  return joinWithMiddleDots(
    ...engine.curList().map((one) => getCurrencySign(one)),
    code && `${getExchangeRateSourceName(code, engine.fxSrc(code))} ${formatExchangeRate(code, engine.rate(code))}`,
  );
}

function portfolio({ portfolioName }: Settings): string {
  const n = engine.get()?.categories.length ?? 0;
  return joinWithMiddleDots(
    T('«{n}»', { n: T(portfolioName) }),
    app.categoriesOn() ? T('{n} категорий', { n }) : T('без категорий'),
  );
}

function security(): string {
  const locked = lock.on();
  return joinWithMiddleDots(
    locked ? T('Код включён') : T('Код не задан'),
    locked && lock.bio() && T('отпечаток'),
    securityData.data?.totp?.on && T('аутентификатор'),
  );
}

function about(): string {
  const newer = QZ.update?.available();
  return joinWithMiddleDots(
    T('Версия {v}', { v: app.version }),
    newer && T('доступна {v}', { v: newer.version }),
    T('поддержка'),
  );
}

export const GROUP_SUMMARIES: Readonly<Record<SettingsGroupId, (settings: Settings) => string>> = {
  account: () => joinWithMiddleDots(server.user()?.mail, getEnabledCloudSyncText()),
  look,
  money,
  quotes: ({ pollSec }) => joinWithMiddleDots(T('каждые {n} сек', { n: pollSec }), T(ROUTES[route.mode()])),
  portfolio,
  security,
  about,
};
