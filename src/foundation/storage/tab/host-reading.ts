/**
 * Finds out whether a file in a native host is missing or couldn't be read, because the host returns null in both
 * cases. If other records of the diary exist, or if a small test record can't be read back, the file is probably there.
 */
import { MARKET_FILE, PORTFOLIO_LIST_FILE } from '../keys';
import type { NativeHostPort } from './ports';

const TEST_RECORD = 'qz-trial';

/**
 * Whether the native host has the file with market data or the list of portfolios. These files are written only if
 * there is a diary. The diary's own file then probably exists, too, even if it can't be read.
 */
export function hasRecordsThatImplyDiary(nativeHost: NativeHostPort): boolean {
  return [MARKET_FILE, PORTFOLIO_LIST_FILE].some((name) => nativeHost.read(name) !== null);
}

/**
 * Writes a test record and reads it back. "refused" means that it couldn't be written, so nothing is known about
 * reading.
 */
export function testNativeHostStorage(nativeHost: NativeHostPort): 'works' | 'fails' | 'refused' {
  const text = String(Date.now());
  if (!nativeHost.write(TEST_RECORD, text)) return 'refused';
  const works = nativeHost.read(TEST_RECORD) === text;
  nativeHost.delete(TEST_RECORD);
  return works ? 'works' : 'fails';
}
