/** Asks the user to confirm, uploads the last changes if possible, and signs out on this device or on all devices. */
import { T } from '../../foundation/i18n';
import { SECOND } from '../../foundation/time/durations';
import { waitAtMost } from '../../foundation/time/waiting';
import { withLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { diarySynchroniser } from '../cloud/live-sync';
import { revokeSessionsAndSignOut } from '../session/account-changes';
import { redrawAfterAccountChange } from '../sheets/after-sign-in';
import { describeLastSync, describeSyncStatus } from './sync-status-text';

/**
 * How many milliseconds the app waits at most for the upload of changes before it asks the user to confirm the
 * sign-out.
 */
const MAX_CONFIRMATION_DELAY = 2000;
/**
 * How many milliseconds the app waits at most for the upload of changes before it signs out. The request that ends the
 * session can take 23 more seconds.
 */
const MAX_SIGN_OUT_DELAY = 35 * SECOND;

/**
 * Whether changes haven't reached the account. An emptied diary doesn't count, because it is never uploaded
 * automatically.
 */
const hasUnsentChanges = (): boolean => diarySynchroniser.hasUnsentChanges() && !diarySynchroniser.getStatus().skipped;

/** Returns the text that tells the user, before a sign-out, where the data will remain. */
function describeRemainingData(onAllDevices: boolean): string {
  const { conflict, savedAt } = diarySynchroniser.getStatus();
  const isBehind = hasUnsentChanges();
  const text = onAllDevices
    ? T('Вход закончится везде, в том числе здесь. Данные на устройствах останутся.')
    : isBehind && !conflict && !savedAt
      ? T('Без аккаунта данные хранятся только на этом устройстве.')
      : T('Данные на этом устройстве останутся, копия в аккаунте тоже. Войти снова можно по почте и паролю.');
  if (!isBehind) return text;
  return `${text} ${savedAt && !conflict ? describeLastSync() : describeSyncStatus()[0]}`;
}

function confirmSignOut(onAllDevices: boolean): Promise<boolean> {
  const text = describeRemainingData(onAllDevices);
  return onAllDevices
    ? askToConfirm(T('Выйти на всех устройствах?'), text, T('Выйти везде'), true)
    : askToConfirm(T('Выйти из аккаунта?'), text, T('Выйти'));
}

/**
 * Returns the text that tells the user why the changes aren't in the account. An upload that is still running counts as
 * failed.
 */
function describeUploadFailure(): string {
  const { busy, error } = diarySynchroniser.getStatus();
  return busy
    ? T('Не сохранилось: {e}', { e: error ?? T('Нет связи с сервером приложения') })
    : describeSyncStatus()[0];
}

function describeResult(onAllDevices: boolean, hasServerConfirmed: boolean): string {
  if (!onAllDevices) return T('Вы вышли из аккаунта');
  return hasServerConfirmed
    ? T('Вы вышли на всех устройствах')
    : T('Вы вышли только здесь: сервер не ответил, на других устройствах вход остался');
}

/**
 * Asks the user to confirm, then uploads the last changes and signs out, even if the server doesn't respond. The
 * loading overlay prevents a second click.
 */
export async function confirmAndSignOut(onAllDevices: boolean, onSignedOut: () => void): Promise<void> {
  if (diarySynchroniser.hasUnsentChanges())
    await withLoadingOverlay(() => waitAtMost(MAX_CONFIRMATION_DELAY, diarySynchroniser.flush()));
  if (!(await confirmSignOut(onAllDevices))) return;
  const [failureTexts, hasServerConfirmed] = await withLoadingOverlay(async () => {
    await waitAtMost(MAX_SIGN_OUT_DELAY, diarySynchroniser.flush());
    // A conflict isn't a failure here: it is resolved after the next sign-in.
    const hasFailed = hasUnsentChanges() && !diarySynchroniser.getStatus().conflict;
    return [hasFailed ? [describeUploadFailure()] : [], await revokeSessionsAndSignOut(onAllDevices)] as const;
  });
  const isComplete = failureTexts.length === 0 && (hasServerConfirmed || !onAllDevices);
  toast(
    [describeResult(onAllDevices, hasServerConfirmed), ...failureTexts].join(' · '),
    isComplete ? '' : 'err',
    isComplete ? 0 : 6000,
  );
  redrawAfterAccountChange();
  onSignedOut();
}
