/**
 * Limits the frame rate of animated themes, and records what the limit depends on, such as scrolling, a hidden window
 * and the time that drawing takes.
 */
import { hasNoGraphicsCard } from './gpu';
import { native } from '../../native';
import { isSheetPausingThemes, isSheetOpen } from '../sheets/stack';
import { shimmerPlaceholders } from './shimmer';
import { restartAnimatedThemes } from './wake-themes';

interface FrameRateLimits {
  QZ_LOW_GPU_FPS?: number;
  QZ_BLUR_FPS?: number;
}

/** The milliseconds of each second that an animated theme may use for drawing. */
const DRAWING_BUDGET_MS = 180;
const LOW_GPU_FPS = 10;
/**
 * The maximum frame rate of animated themes in the Windows program while another window has the focus; 0 means no
 * limit.
 */
const UNFOCUSED_FPS = (globalThis as FrameRateLimits).QZ_BLUR_FPS ?? 10;
const PAUSE_MS = 300;

let scrolledAt = -Infinity;
let navigatedAt = -Infinity;
let hidden = false;
const costs = new Map<string, number>();

export function recordScrollTime(): void {
  scrolledAt = performance.now();
}

export function isScrolling(): boolean {
  return performance.now() - scrolledAt < PAUSE_MS;
}

/**
 * Slows down the animated themes for a moment, because a page is about to be drawn and should appear soon. Also lets
 * the page's placeholders shimmer.
 */
export function slowThemesDuringNavigation(): void {
  navigatedAt = performance.now();
  shimmerPlaceholders();
}

export function isWindowHidden(): boolean {
  return hidden || document.hidden;
}

export function setIsWindowHidden(now: boolean): void {
  const shows = hidden && !now;
  hidden = now;
  if (shows) restartAnimatedThemes();
}

/** Records how long an animated theme took to draw a frame. */
export function recordFrameCost(key: string, ms: number): void {
  const mean = costs.get(key);
  costs.set(key, mean === undefined ? ms : mean * 0.85 + ms * 0.15);
}

export function getFrameCost(key: string): number {
  return costs.get(key) ?? 0;
}

/**
 * Whether the app runs in the Windows program and another window has the focus. An embedded chart counts as part of the
 * app's window.
 */
function isAnotherWindowFocused(): boolean {
  return UNFOCUSED_FPS > 0 && native.desktop && !document.hasFocus();
}

/** How many frames per second an animated theme may draw now; 0 means none. */
export function getAllowedFrameRate(fps: number | undefined, scrollCap = 12, key = ''): number {
  if (!fps || isSheetPausingThemes() || isWindowHidden() || (hasNoGraphicsCard && key === 'ambient')) return 0;
  let allowed = fps;
  if (isSheetOpen()) allowed = Math.min(allowed, 30);
  if (isAnotherWindowFocused()) allowed = Math.min(allowed, UNFOCUSED_FPS);
  if (hasNoGraphicsCard) allowed = Math.min(allowed, (globalThis as FrameRateLimits).QZ_LOW_GPU_FPS || LOW_GPU_FPS);
  if (performance.now() - navigatedAt < PAUSE_MS) return Math.min(allowed, 4);
  if (isScrolling()) allowed = Math.min(allowed, scrollCap);
  const cost = getFrameCost(key);
  return cost > 0 ? Math.min(allowed, Math.max(3, Math.floor(DRAWING_BUDGET_MS / cost))) : allowed;
}
