/** The colours of an indicator: those of the theme, unless the user has chosen others. */
import { clamp } from '../../foundation/helpers';
import { readNestedSettings } from '../model/chart-settings';
import { getChartColors } from '../paint/theme-colours';
import { findStudyDefinition } from './catalogue';
import { cachePerFrame } from './frame-cache';

/**
 * The names of an indicator's colours: for the main line, for rises and purchases, for falls and sales, for a second
 * line, and for the areas above the upper and below the lower level.
 */
export const STUDY_COLORS = ['color', 'upColor', 'downColor', 'signalColor', 'hiColor', 'loColor'] as const;
export type StudyColorRole = (typeof STUDY_COLORS)[number];
export type StudyPalette = Record<StudyColorRole, string>;

const STUDY_THEME_FALLBACK: Readonly<Record<string, string>> = {
  '--accent': '#2F80FF',
  '--accent2': '#5AA2FF',
  '--pos': '#3D8BFF',
  '--neg': '#FF4D5E',
  '--warn': '#FFB547',
  '--flat': '#8FA1C4',
  '--text2': '#B3C2DF',
};

const RGB_PATTERN = /^rgba?\(\s*(-?[\d.]+)[\s,]+(-?[\d.]+)[\s,]+(-?[\d.]+)\s*(?:[,/][^)]*)?\)$/i;

/** Returns a hex or RGB colour as "#RRGGBB", the form that a colour input needs. Returns null for any other value. */
export function convertToHexColor(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim().toUpperCase() : '';
  if (/^#[0-9A-F]{6}$/.test(text)) return text;
  if (/^#[0-9A-F]{3}$/.test(text)) return text.replace(/\w/g, '$&$&');
  const channels = RGB_PATTERN.exec(text)?.slice(1).map(Number);
  if (!channels?.every(Number.isFinite)) return null;
  const digits = channels.map((channel) => clamp(Math.round(channel), 0, 255).toString(16).padStart(2, '0'));
  return `#${digits.join('').toUpperCase()}`;
}

/**
 * A cache of the theme's colours, because reading them from the page's style is slow. Its keys are the objects that
 * `getChartColors` returns; a new object means that the theme has changed.
 */
const colorsByTheme = new WeakMap<object, Map<string, string | null>>();

function readThemeColor(name: string): string | null {
  if (typeof document === 'undefined') return null;
  const themeColors = cachePerFrame('look', getChartColors);
  const cached = colorsByTheme.get(themeColors) ?? new Map<string, string | null>();
  colorsByTheme.set(themeColors, cached);
  if (!cached.has(name))
    cached.set(name, convertToHexColor(getComputedStyle(document.documentElement).getPropertyValue(name)));
  return cached.get(name) ?? null;
}

function getThemeColor(name: string): string {
  return readThemeColor(name) ?? STUDY_THEME_FALLBACK[name] ?? '#2F80FF';
}

function createThemePalette(id: string): StudyPalette {
  const autumn = typeof document !== 'undefined' && document.documentElement.dataset['skin'] === 'autumn';
  const up = readThemeColor('--chart-study-up') ?? getThemeColor(autumn ? '--accent' : '--pos');
  const down = readThemeColor('--chart-study-down') ?? getThemeColor('--neg');
  return {
    color: getThemeColor(findStudyDefinition(id)?.token ?? '--accent'),
    upColor: up,
    downColor: down,
    signalColor: readThemeColor('--chart-study-signal') ?? getThemeColor('--warn'),
    hiColor: up,
    loColor: down,
  };
}

/** Returns the colours of an indicator. If `isThemeOnly` is true, the colours that the user has chosen are ignored. */
export function getStudyPalette(id: string, isThemeOnly = false): StudyPalette {
  const palette = createThemePalette(id);
  if (isThemeOnly) return palette;
  const chosen = readNestedSettings(id, readNestedSettings('chartStudyParams'));
  for (const role of STUDY_COLORS) palette[role] = convertToHexColor(chosen[role]) ?? palette[role];
  return palette;
}
