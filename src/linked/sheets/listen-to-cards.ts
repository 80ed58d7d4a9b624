/** Handles the clicks on the cards of linked portfolios, and updates the cards after every sync. */
import { on } from '../../foundation/bus';
import { T } from '../../foundation/i18n';
import { api } from '../api';
import type { SyncResult } from '../sync/sync';
import { redrawConnectionCards, refreshConnectionCardStatus, formatShortDate } from './card/connection-card';
import { isUserStartedSyncRunning, isSyncResultSaved, LONG_TOAST_MS, showSyncError } from './card/user-sync';
import { openExchangeKeySheet } from './connect/key-sheet';
import { openConnectionMenu } from './connection-menu';
import { openOrderSheet } from './trade/order-sheet';
import { toast } from '../../foundation/ui/toasts';
import { vibrate } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

function showSyncResult(result: SyncResult): void {
  const n = result.added;
  if (isSyncResultSaved(result)) toast(n ? T('Новых операций: {n}', { n }) : T('Данные обновлены'), 'ok');
}

const CLICK_ACTIONS: Readonly<Record<string, () => unknown>> = {
  apisync: () => api.sync().then(showSyncResult, showSyncError).finally(redrawConnectionCards),
  apirelink: () => openExchangeKeySheet({ relink: true }),
  apistop: api.stopReading,
  apitrade: openOrderSheet,
  apimenu: openConnectionMenu,
};

function handleClick(event: Event): void {
  const press = Object.entries(CLICK_ACTIONS).find(([mark]) => findClosestTarget(event, `[data-${mark}]`))?.[1];
  if (!press) return;
  vibrate();
  press();
}

function handleSync(result: SyncResult): void {
  redrawConnectionCards();
  if (!result.rebuilt || !isSyncResultSaved(result) || isUserStartedSyncRunning()) return;
  const from = api.link()?.from;
  const since = from ? ` (${T('с {d}', { d: formatShortDate(from) })})` : '';
  toast(T('История счёта загружена: операции стоят в свои даты') + since, 'ok', LONG_TOAST_MS);
}

export function listenToConnectionCards(): void {
  document.addEventListener('click', handleClick);
  on('api:start', redrawConnectionCards);
  on('api:error', redrawConnectionCards);
  on('api:synced', handleSync);
  on('live', refreshConnectionCardStatus);
}
