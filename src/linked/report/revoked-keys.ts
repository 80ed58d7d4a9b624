/**
 * Deletes exchange keys from this device that the app's support has revoked, for example after the user has lost a
 * phone.
 */
import { requestWithSession } from '../../account/client/requests';
import { app } from '../../app/app';
import { emit } from '../../foundation/bus';
import { T } from '../../foundation/i18n';
import { getConnectionTypeName } from '../connection/exchanges';
import { listExchangeKeys, removeExchangeKey } from '../vault/keys';
import type { ExchangeKeyReport } from './key-report';
import { loadExchangeKeyReportState, saveExchangeKeyReportState } from './report-state';
import { showMessageDialog } from '../../foundation/ui/sheets/dialogs';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';

function showRevokedAlert(exchanges: readonly string[]): void {
  const names = exchanges.map((id) => getConnectionTypeName(id).replace(/^./, (first) => first.toUpperCase()));
  const ex = [...new Set(names)].join(', ');
  if (!isSheetOpen()) app.rerender();
  const what = T(
    'Поддержка Jovimar отключила привязку API биржи {ex} к вашему аккаунту. Ключ удалён с этого устройства, портфель биржи больше не обновляется.',
    { ex },
  );
  const next = T(
    'Удалите этот ключ и на самой бирже. Если вы не обращались в поддержку — напишите нам: «Настройки» → «О приложении» → «Написать в поддержку».',
  );
  void showMessageDialog(T('Привязка API отключена'), `${what}\n\n${next}`);
}

/**
 * Tells the server which revoked keys were deleted on this device. After a failure, this is repeated with the next
 * report.
 */
async function confirmRevocations(): Promise<void> {
  const ids = [...loadExchangeKeyReportState().ack];
  if (ids.length === 0) return;
  await requestWithSession('POST', '/account/api-links/ack', { ids });
  saveExchangeKeyReportState({ ack: loadExchangeKeyReportState().ack.filter((id) => !ids.includes(id)) });
}

export async function removeAndConfirmRevokedKeys(
  revokedReportIds: readonly string[],
  reports: readonly ExchangeKeyReport[],
): Promise<void> {
  const named = reports.filter(({ id }) => revokedReportIds.includes(id));
  for (const { key } of named) removeExchangeKey(key);
  const removed = named.filter(({ key }) => !listExchangeKeys().some(({ id }) => id === key));
  const waiting = new Set([...loadExchangeKeyReportState().ack, ...removed.map(({ id }) => id)]);
  saveExchangeKeyReportState({
    ack: [...waiting].filter((id) => revokedReportIds.includes(id)),
    ...(removed.length > 0 && { sig: null }),
  });
  if (removed.length > 0) {
    const ex = removed.map((one) => one.ex);
    emit('api:revoked', { ex });
    showRevokedAlert(ex);
  }
  await confirmRevocations().catch(() => {});
}
