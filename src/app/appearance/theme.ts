/** Applies light or dark colours, and colours the bars of the browser and the native host. */
import { engine } from '../../diary/engine';
import { setLocalItem } from '../../foundation/storage/local-storage';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { runOrLogError } from '../run-or-log-error';
import { state } from '../state';
import { views } from '../views';
import { getActiveSkin, type SkinId } from './skins';

export type ColorScheme = 'dark' | 'light';

/**
 * For each theme, the colour of the bars around the page, such as the browser's address bar and the window's title bar:
 * [light, dark].
 */
const BAR_COLORS: Readonly<Record<SkinId, readonly [light: string, dark: string]>> = {
  spb: ['#EFE8D8', '#0C121D'],
  autumn: ['#F2ECE5', '#161514'],
  winter: ['#EAF2FA', '#0A1426'],
  spring: ['#FBF3F6', '#15111A'],
  summer: ['#F1FAFC', '#061A22'],
  standard: ['#EEF2F8', '#060D1D'],
  football: ['#E9F2EA', '#06120D'],
  wallst: ['#EDE3CC', '#16120D'],
};

function barColor(skinId: SkinId, look: ColorScheme): string {
  const [light, dark] = BAR_COLORS[skinId];
  return look === 'light' ? light : dark;
}

function isDeviceDark(): boolean {
  const night = native.available ? native.sync('isNightMode') : undefined;
  if (night != null && night !== '') return night === true || night === 'true';
  return typeof matchMedia === 'function' && matchMedia('(prefers-color-scheme: dark)').matches;
}

/** Whether the app is light or dark now. */
export function getColorScheme(): ColorScheme {
  const chosen = engine.get()?.settings.theme ?? 'dark';
  if (chosen === 'system') return isDeviceDark() ? 'dark' : 'light';
  return chosen === 'light' ? 'light' : 'dark';
}

/** Whether the Windows program lets the page draw the window's frame; undefined until it was asked. */
let hasOwnFrame: boolean | undefined;

function readFrameSetting(): boolean {
  try {
    return Boolean((JSON.parse(String(native.sync('desktop'))) as { frame?: unknown } | null)?.frame);
  } catch {
    return false;
  }
}

function colorWindow(color: string, look: ColorScheme): void {
  hasOwnFrame ??= readFrameSetting();
  const root = document.documentElement;
  root.classList.toggle('win-frame', hasOwnFrame);
  root.style.setProperty('--titlebar', color);
  if (!hasOwnFrame) return;
  const symbol = look === 'light' ? '#3A4660' : '#B3C2DF';
  native.sync('desktopSet', 'titlebar', JSON.stringify({ color, symbol }));
}

/** Applies light or dark colours to the page, the bars and the animated themes. */
export function applyColorScheme(): void {
  const look = getColorScheme();
  const color = barColor(getActiveSkin().id, look);
  document.documentElement.dataset['theme'] = look;
  // The next start of the app reads this value before it draws the first frame.
  setLocalItem('qz-look', look);
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
  if (native.available) native.sync('setSystemBars', color, look === 'light');
  if (native.desktop) colorWindow(color, look);
  if (!engine.get()) return;
  for (const theme of [QZ.wx, QZ.snow, QZ.seasonFx, QZ.spb, QZ.bull, QZ.fb, QZ.ws])
    runOrLogError('theme', () => theme?.apply?.());
}

/** Called when the device switches between light and dark mode. Redraws the app if its setting follows the device. */
export function applyDeviceColorScheme(): void {
  if (engine.get()?.settings.theme !== 'system') return;
  applyColorScheme();
  if (state.view !== null) views[state.view]?.redraw?.();
  QZ.term?.redraw();
}
