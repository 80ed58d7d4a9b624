/**
 * A host answers alike for a file that isn't there and for one that it couldn't read just now. What stands beside every
 * diary tells the two apart, and so does a small record that was written a moment ago.
 */
import { MARKET_FILE, PORTFOLIO_LIST_FILE } from '../keys';
import type { HostPort } from './ports';

const TRIAL = 'qz-trial';

/** There is a diary to wait for. */
export function hasRecordsBesideDiary(host: HostPort): boolean {
  return [MARKET_FILE, PORTFOLIO_LIST_FILE].some((name) => host.read(name) !== null);
}

/** "refused" when not even a small record can be written: then nothing is known of its reading. */
export function testHostReading(host: HostPort): 'works' | 'fails' | 'refused' {
  const text = String(Date.now());
  if (!host.write(TRIAL, text)) return 'refused';
  const works = host.read(TRIAL) === text;
  host.delete(TRIAL);
  return works ? 'works' : 'fails';
}
