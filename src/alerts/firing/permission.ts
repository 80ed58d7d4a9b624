/** Whether the host may show notifications. A browser shows none, and has nothing to allow. */
import { emit } from '../../foundation/bus';
import { native } from '../../foundation/native';

type Permission = 'granted' | 'denied';

export function permission(): Permission {
  return (native.sync('notifPermission') || 'granted') === 'granted' ? 'granted' : 'denied';
}

export async function requestPermission(): Promise<Permission> {
  if (!native.available) return 'granted';
  const { status, text } = await native.call('requestNotifPermission');
  emit('alerts:changed');
  return (text ? text === 'granted' : status === 1) ? 'granted' : 'denied';
}

export async function requestPermissionIfNeeded(): Promise<void> {
  if (permission() !== 'granted') await requestPermission();
}
