/**
 * Reports to the app server which exchange keys this device has, but never the keys themselves. The support can then
 * have a key deleted from the device, for example after a phone was lost.
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { type ExchangeKeyReport, createExchangeKeyReport } from './report/key-report';
import { loadExchangeKeyReportState } from './report/report-state';
import { reportExchangeKeys } from './report/report';
import type { VaultKey } from './vault/keys';

const START_DELAY = 4000;
const CHANGE_DELAY = 1500;

let started = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Schedules a report of this device's exchange keys to the app server. Must be called after a key has changed. */
function soon(): void {
  clearTimeout(timer);
  timer = setTimeout(() => reportExchangeKeys(true), CHANGE_DELAY);
}

function onResume(): void {
  if (started) void reportExchangeKeys();
}

function start(): void {
  if (started) return;
  started = true;
  setTimeout(
    () => reportExchangeKeys(true),
    (globalThis as { QZ_APILINKS_DELAY?: number }).QZ_APILINKS_DELAY ?? START_DELAY,
  );
  on('server:account', soon);
  on('win:resume', onResume);
}

export const apiLinks = {
  start,
  onResume,
  soon,
  report: reportExchangeKeys,
  linkOf: (key: VaultKey): Promise<ExchangeKeyReport> => createExchangeKeyReport(key, loadExchangeKeyReportState().dev),
};

QZ.apiLinks = apiLinks;
