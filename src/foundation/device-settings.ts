/**
 * The settings that belong to this device, so that a change on one device doesn't change the user's others. They are
 * stored in the record with the server's address, which no backup and no copy in the account contains. The diary's own
 * settings contain the latest choice on any device. A new device begins with this choice, and older versions of the app
 * follow it.
 */
import type { DiaryDocument } from './storage/diary-port';
import { recordOrEmpty } from './type-guards';

/** The settings that the user chooses on each device. */
export type DeviceChoices = Partial<Pick<DiaryDocument['settings'], 'keepScreenOn' | 'netRoute' | 'alertWatch2'>>;

interface DeviceSettings extends DeviceChoices {
  /** When a backup file was last saved on this device. */
  lastBackup?: DiaryDocument['lastBackup'];
}

/**
 * Returns this device's settings. One that was never changed here has the value of the diary. The device's record keeps
 * this value when a copy from another device replaces the diary.
 */
export function getDeviceSettings({ settings, lastBackup }: DiaryDocument): DeviceSettings {
  const { keepScreenOn = false, netRoute = 'auto', alertWatch2 = false, server } = settings;
  return { keepScreenOn, netRoute, alertWatch2, ...(lastBackup && { lastBackup }), ...recordOrEmpty(server) };
}

export function changeDeviceSettings({ settings }: DiaryDocument, choices: DeviceChoices): void {
  Object.assign(settings, choices, { server: { ...recordOrEmpty(settings.server), ...choices } });
}

export function setLastBackup({ settings }: DiaryDocument, lastBackup: DeviceSettings['lastBackup']): void {
  settings.server = { ...recordOrEmpty(settings.server), lastBackup };
}
