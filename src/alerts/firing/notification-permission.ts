/** The permission to show notifications. Only the native host shows them, so a browser needs no permission. */
import { emit } from '../../foundation/bus';
import { native } from '../../foundation/native';

type NotificationAccess = 'granted' | 'denied';

export function permission(): NotificationAccess {
  return (native.sync('notifPermission') || 'granted') === 'granted' ? 'granted' : 'denied';
}

export async function requestPermission(): Promise<NotificationAccess> {
  if (!native.available) return 'granted';
  const { status, text } = await native.call('requestNotifPermission');
  emit('alerts:changed');
  return (text ? text === 'granted' : status === 1) ? 'granted' : 'denied';
}

export async function requestNotificationPermissionIfNeeded(): Promise<void> {
  if (permission() !== 'granted') await requestPermission();
}
