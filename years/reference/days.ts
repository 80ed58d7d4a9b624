/** Calendar days as texts such as "2025-09-01". A day begins at midnight in the current time zone of the process. */

export function dayOf(timestamp: number): string {
  const date = new Date(timestamp);
  return new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())).toISOString().slice(0, 10);
}

export function dayAfter(day: string, count = 1): string {
  return new Date(Date.parse(day) + count * 86_400_000).toISOString().slice(0, 10);
}

export function endOf(day: string): number {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  return new Date(year, month - 1, date + 1).getTime();
}

export function daysBetween(first: string, last: string): string[] {
  const days: string[] = [];
  for (let day = first; day <= last; day = dayAfter(day)) days.push(day);
  return days;
}

/** A cache of midnights by time zone and day, because switching the time zone of the process is slow. */
const midnights = new Map<string, number>();

function findMidnight(zone: string, day: string): number {
  const name = `${zone} ${day}`;
  const known = midnights.get(name);
  if (known) return known;
  const here = process.env['TZ'];
  process.env['TZ'] = zone;
  const end = endOf(day);
  process.env['TZ'] = here;
  midnights.set(name, end);
  return end;
}

/** Returns the timestamps at which a day ends in these time zones, without duplicates. */
export function listMidnights(day: string, zones: Iterable<string>): number[] {
  return [...new Set([...zones].map((zone) => findMidnight(zone, day)))];
}
