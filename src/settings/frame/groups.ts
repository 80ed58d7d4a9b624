/** Lists the groups of the settings, such as "Account" and "Security", with their names, icons and colours. */
import { server } from '../../account/server';
import type { Color } from '../../foundation/pictures/colors';

export type SettingsGroupId = 'account' | 'look' | 'money' | 'quotes' | 'portfolio' | 'security' | 'about';

export interface SettingsGroup {
  id: SettingsGroupId;
  icon: string;
  /** The group's name as a Russian phrase, which is translated when it is shown. */
  title: string;
  color: Color;
  /** The group is shown only to signed-in users. */
  signedIn?: true;
}

export const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  { id: 'account', icon: 'user', title: 'Аккаунт', color: '#5AA2FF', signedIn: true },
  { id: 'look', icon: 'palette', title: 'Оформление', color: '#7B61FF' },
  { id: 'money', icon: 'coins', title: 'Валюта и курс', color: '#26A17B' },
  { id: 'quotes', icon: 'candles', title: 'Котировки и связь', color: '#2F80FF' },
  { id: 'portfolio', icon: 'portfolio', title: 'Портфель', color: '#F2A93B' },
  { id: 'security', icon: 'shield', title: 'Безопасность', color: '#22C97A' },
  { id: 'about', icon: 'info', title: 'О приложении', color: '#8FA1C4' },
];

export function isSignedIn(): boolean {
  return server.signedIn();
}

export function getVisibleSettingsGroups(): SettingsGroup[] {
  return SETTINGS_GROUPS.filter((group) => !group.signedIn || isSignedIn());
}
