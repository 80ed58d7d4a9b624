/** Starts the app: opens the diary during the splash, then shows the first screen and starts the loops and services. */
import { openStoredDiary } from '../../diary/opening/open-stored-diary';
import { pf } from '../pf';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { waitForPaint } from '../../foundation/time/waiting';
import { stringOrEmpty } from '../../foundation/type-guards';
import { series } from '../../market/series';
import { attempt, attemptAll } from '../attempt';
import { updateBell } from '../frame/bell';
import { renderShell } from '../frame/shell';
import { recordDisplayedFeatures } from '../live/server-conditions';
import { loop } from '../live/loop';
import { refreshLive } from '../live/refresh-live';
import { applySettings } from '../look/settings';
import { go } from '../pages/navigation';
import { save } from '../save';
import { type HostInfo, state } from '../state';
import { views } from '../views';
import { addAppListeners } from './app-listeners';
import { prepareData } from './prepare-data';
import { showSplash, type Splash } from './splash';

function askHost(): void {
  if (!native.available) return;
  // The platform is known even if the host's information can't be read.
  state.info = { platform: native.desktop ? 'windows' : 'android' };
  const facts = JSON.parse(String(native.sync('info') || '{}')) as Partial<HostInfo>;
  Object.assign(state.info, facts);
  state.version = stringOrEmpty(facts.version) || state.version;
}

/** Handles the link with which a provider's sign-in page has opened the app. */
function takeLink(): void {
  const link = native.has('takeLink') ? native.sync('takeLink') : null;
  if (link) setTimeout(() => QZ.server?.oauthLink(String(link)), 600);
}

function tellHistory(splash: Splash): void {
  splash.status(T('Загрузка котировок…'));
  series.ensureHourly().then(
    () => splash.status(T('Готово')),
    () => splash.status(T('Нет связи — работаем офлайн')),
  );
}

function showFirstScreen(): void {
  attemptAll('start', [
    () => {
      if (!loop.syncSources()) return;
      save();
      loop.mapPrices();
    },
    // The figures are calculated first, so that the page is drawn only once.
    () => refreshLive({ noView: true }),
    () => go(location.hash.slice(1) || 'overview', { noHash: true }),
  ]);
}

function startServices(splash: Splash): void {
  attemptAll('start', [
    loop.startLoop,
    () => QZ.alerts?.pullNative(),
    () => QZ.alerts?.sync(),
    updateBell,
    () => QZ.alerts?.startLiq(),
    () => QZ.alerts?.startMk(),
    () => QZ.server?.flush?.(),
    () => QZ.server?.watch(),
    takeLink,
    () => QZ.cloud?.check(),
    recordDisplayedFeatures,
    () => QZ.cond?.start(),
    () => QZ.update?.start(),
    () => QZ.api?.start(),
    () => QZ.apiLinks?.start(),
    () => tellHistory(splash),
  ]);
}

async function begin(splash: Splash): Promise<void> {
  showFirstScreen();
  await waitForPaint();
  startServices(splash);
}

function noticeDelay(): number {
  return Number((globalThis as { QZ_NOTICE_DELAY?: unknown }).QZ_NOTICE_DELAY ?? 1500);
}

/** Runs when the splash has ended and the first screen is visible. */
function welcome(): void {
  setTimeout(() => QZ.notice?.start(), noticeDelay());
  attempt('shown', () => state.view !== null && views[state.view]?.shown?.());
  if (QZ.setup?.needed()) {
    attempt('setup', () => QZ.setup?.open());
    QZ.whatsNew?.maybe(true);
  } else {
    setTimeout(() => {
      if (!QZ.tour?.isOpen()) QZ.whatsNew?.maybe();
    }, 700);
  }
}

function splashOrNone(): Splash {
  let splash: Splash = { done: Promise.resolve(), status: () => {} };
  attempt('splash', () => {
    splash = showSplash();
  });
  return splash;
}

/** An error here means that the app can't start: no diary, no frame, or a lock screen that doesn't work. */
export function boot(): void {
  attempt('host', askHost);
  openStoredDiary();
  attempt('portfolios', pf.init);
  attempt('settings', applySettings);
  const splash = splashOrNone();
  renderShell();
  QZ.lock?.start();
  const ready = prepareData()
    .catch((error: unknown) => console.error('prepare', error))
    .then(() => begin(splash));
  attempt('listeners', addAppListeners);
  void Promise.all([ready, splash.done]).then(welcome);
}
