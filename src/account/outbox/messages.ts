/** Creates messages to the project's support, and ideas for the project. */
import { state } from '../../app/state';
import { getOpenDiary } from '../../diary/opening/open-diary';
import { i18n } from '../../foundation/i18n';
import { type OutboxMessage, type Picture, queueOutboxMessage } from './outbox';

export const MAX_PICTURES = 4;

/**
 * Information about the device and the app for the support. It tells how many assets and operations the diary has, but
 * not which ones, and contains no amounts of money.
 */
export function createDiagnostics(): object {
  const doc = getOpenDiary();
  const { platform, release, model } = state.info;
  return {
    app: 'Jovimar',
    version: state.version,
    platform: platform || 'web',
    release,
    model,
    lang: i18n.lang,
    theme: doc?.settings.theme,
    days: doc?.days.length,
    ops: doc?.ops.length,
    assets: doc?.assets.length,
    alerts: doc?.alerts.length,
    online: state.online,
    lastError: state.lastErr ?? null,
  };
}

/**
 * Queues a message to the support, which is sent as soon as the server can be reached. Pictures beyond `MAX_PICTURES`
 * are left out.
 */
export function queueSupportMessage(
  topic: string,
  text: string,
  contact?: string | null,
  includeDiagnostics = false,
  pictures: readonly Picture[] = [],
): Promise<OutboxMessage> {
  const images = pictures.length > 0 ? pictures.slice(0, MAX_PICTURES) : undefined;
  return queueOutboxMessage('support', {
    topic,
    text,
    contact: contact || null,
    diagnostics: includeDiagnostics ? createDiagnostics() : null,
    images,
  });
}

/** Queues an idea for the project, which is sent as soon as the server can be reached. */
export function queueIdea(title: string, text: string): Promise<OutboxMessage> {
  return queueOutboxMessage('idea', { title, text });
}
