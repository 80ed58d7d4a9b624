/** The permission to show notifications. Only the native host shows them, so a browser needs no permission. */
import { emit } from '../../foundation/bus';
import { native } from '../../foundation/native';

type NotificationAccess = 'granted' | 'denied';

/** Returns whether notifications are allowed, without asking the user. The result in a browser is always "granted". */
export function getNotificationPermission(): NotificationAccess {
  return (native.sync('notifPermission') || 'granted') === 'granted' ? 'granted' : 'denied';
}

/** Asks the user for the permission to show notifications. In a browser, returns "granted" without asking. */
export async function requestNotificationPermission(): Promise<NotificationAccess> {
  if (!native.available) return 'granted';
  const { status, text } = await native.call('requestNotifPermission');
  emit('alerts:changed');
  return (text ? text === 'granted' : status === 1) ? 'granted' : 'denied';
}

export async function requestNotificationPermissionIfNeeded(): Promise<void> {
  if (getNotificationPermission() !== 'granted') await requestNotificationPermission();
}
