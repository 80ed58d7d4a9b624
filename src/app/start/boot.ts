/** Starts the app: opens the diary during the splash, then shows the first screen and starts the loops and services. */
import { openStoredDiary } from '../../diary/opening/open-stored-diary';
import { pf } from '../pf';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { waitForPaint } from '../../foundation/time/waiting';
import { stringOrEmpty } from '../../foundation/type-guards';
import { series } from '../../market/series';
import { runOrLogError, runAllOrLogErrors } from '../run-or-log-error';
import { updateBell } from '../frame/bell';
import { renderShell } from '../frame/shell';
import { rememberDisplayedThemeAndFeatures } from '../live/apply-feature-access';
import { loop } from '../live/loop';
import { refreshLiveFigures } from '../live/refresh-live';
import { applyAppearanceSettings } from '../appearance/settings';
import { goToPage } from '../pages/navigation';
import { saveDiaryLater } from '../save';
import { type HostInfo, state } from '../state';
import { views } from '../views';
import { addGlobalEventListeners } from './global-event-listeners';
import { importBundledHistoryOrMigrate } from './prepare-diary';
import { showSplash, type Splash } from './splash';

function readHostInfo(): void {
  if (!native.available) return;
  // The platform is set first, so that it is known even if the host's information can't be read.
  state.info = { platform: native.desktop ? 'windows' : 'android' };
  const facts = JSON.parse(String(native.sync('info') || '{}')) as Partial<HostInfo>;
  Object.assign(state.info, facts);
  state.version = stringOrEmpty(facts.version) || state.version;
}

/** Handles the link with which a provider's sign-in page has opened the app. */
function openLaunchLink(): void {
  const link = native.has('takeLink') ? native.sync('takeLink') : null;
  if (link) setTimeout(() => QZ.server?.oauthLink(String(link)), 600);
}

function showQuoteProgress(splash: Splash): void {
  splash.setStatus(T('Загрузка котировок…'));
  series.ensureHourly().then(
    () => splash.setStatus(T('Готово')),
    () => splash.setStatus(T('Нет связи — работаем офлайн')),
  );
}

function showFirstScreen(): void {
  runAllOrLogErrors('start', [
    () => {
      if (!loop.syncSources()) return;
      saveDiaryLater();
      loop.mapPrices();
    },
    // The figures are calculated first, so that the page is drawn only once.
    () => refreshLiveFigures({ noView: true }),
    () => goToPage(location.hash.slice(1) || 'overview', { noHash: true }),
  ]);
}

function startServices(splash: Splash): void {
  runAllOrLogErrors('start', [
    loop.startLoop,
    () => QZ.alerts?.pullNative(),
    () => QZ.alerts?.sync(),
    updateBell,
    () => QZ.alerts?.startLiq(),
    () => QZ.alerts?.startMk(),
    () => QZ.server?.flush?.(),
    () => QZ.server?.watch(),
    openLaunchLink,
    () => QZ.cloud?.check(),
    rememberDisplayedThemeAndFeatures,
    () => QZ.cond?.start(),
    () => QZ.update?.start(),
    () => QZ.api?.start(),
    () => QZ.apiLinks?.start(),
    () => showQuoteProgress(splash),
  ]);
}

async function startWithDiary(splash: Splash): Promise<void> {
  showFirstScreen();
  await waitForPaint();
  startServices(splash);
}

function getNoticeDelay(): number {
  return Number((globalThis as { QZ_NOTICE_DELAY?: unknown }).QZ_NOTICE_DELAY ?? 1500);
}

/** Shows what follows the splash: the setup for new users, or else the news of this version. */
function showWelcome(): void {
  setTimeout(() => QZ.notice?.start(), getNoticeDelay());
  runOrLogError('shown', () => state.view !== null && views[state.view]?.shown?.());
  if (QZ.setup?.needed()) {
    runOrLogError('setup', () => QZ.setup?.open());
    QZ.whatsNew?.maybe(true);
  } else {
    setTimeout(() => {
      if (!QZ.tour?.isOpen()) QZ.whatsNew?.maybe();
    }, 700);
  }
}

function showSplashIfPossible(): Splash {
  let splash: Splash = { ended: Promise.resolve(), setStatus: () => {} };
  runOrLogError('splash', () => {
    splash = showSplash();
  });
  return splash;
}

/**
 * Starts the app. An error thrown here means that the app can't start, because opening the diary, drawing the page's
 * frame or starting the lock screen has failed.
 */
export function bootApp(): void {
  runOrLogError('host', readHostInfo);
  openStoredDiary();
  runOrLogError('portfolios', pf.init);
  runOrLogError('settings', applyAppearanceSettings);
  const splash = showSplashIfPossible();
  renderShell();
  QZ.lock?.start();
  const ready = importBundledHistoryOrMigrate()
    .catch((error: unknown) => console.error('prepare', error))
    .then(() => startWithDiary(splash));
  runOrLogError('listeners', addGlobalEventListeners);
  void Promise.all([ready, splash.ended]).then(showWelcome);
}
