/** The time zones to choose from, and their names. */
import { padToTwoDigits } from '../../foundation/helpers';
import { i18n, T } from '../../foundation/i18n';
import { MINUS } from '../../foundation/text/numbers';
import { getTimeZoneOffset } from '../../foundation/time/clock';
import { joinWithMiddleDots } from '../texts';

const TIME_ZONES = `UTC Europe/Kaliningrad Europe/Moscow Europe/Samara Asia/Yekaterinburg Asia/Omsk Asia/Novosibirsk
  Asia/Krasnoyarsk Asia/Irkutsk Asia/Yakutsk Asia/Vladivostok Asia/Magadan Asia/Kamchatka Europe/Minsk Europe/Kyiv
  Europe/Chisinau Asia/Almaty Asia/Tashkent Asia/Bishkek Asia/Dushanbe Asia/Ashgabat Asia/Yerevan Asia/Baku Asia/Tbilisi
  Europe/London Europe/Lisbon Europe/Berlin Europe/Paris Europe/Madrid Europe/Rome Europe/Warsaw Europe/Prague
  Europe/Istanbul Asia/Dubai Asia/Kolkata Asia/Bangkok Asia/Shanghai Asia/Hong_Kong Asia/Singapore Asia/Tokyo Asia/Seoul
  Australia/Sydney America/New_York America/Chicago America/Denver America/Los_Angeles America/Sao_Paulo`.split(/\s+/);

/** The names of time zones by language and zone. They are cached because the browser takes long to create them. */
const cachedNames = new Map<string, string>();

function lookUpZoneName(zone: string, now: number): string {
  try {
    const locale = i18n.LOCALE[i18n.lang] ?? i18n.lang;
    const parts = new Intl.DateTimeFormat(locale, { timeZone: zone, timeZoneName: 'longGeneric' }).formatToParts(now);
    return parts.find(({ type }) => type === 'timeZoneName')?.value ?? '';
  } catch {
    return '';
  }
}

function getZoneName(zone: string, now: number): string {
  const key = `${i18n.lang} ${zone}`;
  const name = cachedNames.get(key) ?? lookUpZoneName(zone, now);
  cachedNames.set(key, name);
  const city = zone.slice(zone.lastIndexOf('/') + 1).replaceAll('_', ' ');
  if (zone === 'UTC' || !name || /^(?:GMT|UTC)/.test(name)) return city;
  return name.includes(city) ? name : `${name} (${city})`;
}

export function formatTimeZone(timeZone: string, now: number): string {
  const offset = getTimeZoneOffset(now, timeZone);
  const minutes = Math.abs(offset);
  return `UTC${offset < 0 ? MINUS : '+'}${padToTwoDigits(Math.floor(minutes / 60))}:${padToTwoDigits(minutes % 60)} · ${getZoneName(timeZone, now)}`;
}

/**
 * Returns the time zones to choose from: first the device's own, then the others from west to east. `current` is always
 * among them.
 */
export function listTimeZoneOptions(current: string, now: number): [zone: string, label: string][] {
  const deviceZone = new Intl.DateTimeFormat().resolvedOptions().timeZone;
  const zones = current && !TIME_ZONES.includes(current) ? [current, ...TIME_ZONES] : TIME_ZONES;
  return [
    ['', joinWithMiddleDots(T('Как на устройстве'), deviceZone && formatTimeZone(deviceZone, now))],
    ...zones
      .toSorted((a, b) => getTimeZoneOffset(now, a) - getTimeZoneOffset(now, b))
      .map((zone): [string, string] => [zone, formatTimeZone(zone, now)]),
  ];
}
