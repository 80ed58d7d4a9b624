/** The colours of an indicator: those of the theme, unless the user has chosen others. */
import { clamp } from '../../foundation/helpers';
import { readSettingsRecord } from '../model/settings';
import { theme } from '../paint/colours';
import { study } from './catalogue';
import { cachePerFrame } from './frame-cache';

/**
 * The main line; rises and purchases; falls and sales; a second line; the areas above the upper and below the lower
 * level.
 */
export const STUDY_COLORS = ['color', 'upColor', 'downColor', 'signalColor', 'hiColor', 'loColor'] as const;
export type ColourRole = (typeof STUDY_COLORS)[number];
export type Palette = Record<ColourRole, string>;

const STUDY_THEME_FALLBACK: Readonly<Record<string, string>> = {
  '--accent': '#2F80FF',
  '--accent2': '#5AA2FF',
  '--pos': '#3D8BFF',
  '--neg': '#FF4D5E',
  '--warn': '#FFB547',
  '--flat': '#8FA1C4',
  '--text2': '#B3C2DF',
};

const RGB = /^rgba?\(\s*(-?[\d.]+)[\s,]+(-?[\d.]+)[\s,]+(-?[\d.]+)\s*(?:[,/][^)]*)?\)$/i;

/** Returns the colour as "#RRGGBB", the form that a colour input needs, or null if the value is no colour. */
export function studyHex(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim().toUpperCase() : '';
  if (/^#[0-9A-F]{6}$/.test(text)) return text;
  if (/^#[0-9A-F]{3}$/.test(text)) return text.replace(/\w/g, '$&$&');
  const channels = RGB.exec(text)?.slice(1).map(Number);
  if (!channels?.every(Number.isFinite)) return null;
  const digits = channels.map((channel) => clamp(Math.round(channel), 0, 255).toString(16).padStart(2, '0'));
  return `#${digits.join('').toUpperCase()}`;
}

/**
 * The colours that were read from the page's style, which is slow. `theme` returns a new object exactly when the theme
 * changes.
 */
const variablesByLook = new WeakMap<object, Map<string, string | null>>();

function variable(name: string): string | null {
  if (typeof document === 'undefined') return null;
  const themeColors = cachePerFrame('look', theme);
  const cached = variablesByLook.get(themeColors) ?? new Map<string, string | null>();
  variablesByLook.set(themeColors, cached);
  if (!cached.has(name)) cached.set(name, studyHex(getComputedStyle(document.documentElement).getPropertyValue(name)));
  return cached.get(name) ?? null;
}

function token(name: string): string {
  return variable(name) ?? STUDY_THEME_FALLBACK[name] ?? '#2F80FF';
}

function themePalette(id: string): Palette {
  const autumn = typeof document !== 'undefined' && document.documentElement.dataset['skin'] === 'autumn';
  const up = variable('--chart-study-up') ?? token(autumn ? '--accent' : '--pos');
  const down = variable('--chart-study-down') ?? token('--neg');
  return {
    color: token(study(id)?.token ?? '--accent'),
    upColor: up,
    downColor: down,
    signalColor: variable('--chart-study-signal') ?? token('--warn'),
    hiColor: up,
    loColor: down,
  };
}

/** Returns the colours of an indicator. With `isThemeOnly` the user's own colours are ignored. */
export function studyPalette(id: string, isThemeOnly = false): Palette {
  const palette = themePalette(id);
  if (isThemeOnly) return palette;
  const chosen = readSettingsRecord(id, readSettingsRecord('chartStudyParams'));
  for (const role of STUDY_COLORS) palette[role] = studyHex(chosen[role]) ?? palette[role];
  return palette;
}
