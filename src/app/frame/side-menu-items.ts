import { QZ } from '../../foundation/qz';
import { HIDEABLE_PAGES } from '../pages/feature-access';
import { openPage } from '../pages/open-page';
import { state } from '../state';

export interface SideMenuItem {
  id: string;
  icon: string;
  /** The label as a phrase to translate. */
  label: string;
  /** Whether only administrators see the item. */
  hidden?: boolean;
  open(): void;
}

function openMenuPage(id: string): void {
  if (state.view === id) QZ.term?.home();
  else openPage(id, { dir: 1 });
}

function createPageItem(id: string, icon: string, label: string): SideMenuItem[] {
  const feature = id in HIDEABLE_PAGES ? QZ.cond?.feature(id) : undefined;
  if (feature?.visible === false) return [];
  return [{ id, icon, label, hidden: feature?.hidden ?? false, open: () => openMenuPage(id) }];
}

/** The two groups of items, with a line between them. */
export function getSideMenuItemGroups(): [SideMenuItem[], SideMenuItem[]] {
  return [
    [
      ...createPageItem('overview', 'overview', 'Главное'),
      { id: 'alerts', icon: 'bell', label: 'Уведомления', open: () => QZ.forms?.alertsSheet?.() },
      ...createPageItem('markets', 'globe', 'Рынки'),
      ...createPageItem('library', 'book', 'Библиотека'),
      ...createPageItem('bot', 'bot', 'Торговый бот'),
    ],
    [
      ...createPageItem('settings', 'settings', 'Настройки'),
      { id: 'data', icon: 'excel', label: 'Экспорт и импорт', open: () => QZ.forms?.dataSheet?.() },
      { id: 'donate', icon: 'heart', label: 'Пожертвование', open: () => QZ.forms?.donateSheet?.() },
      { id: 'support', icon: 'chat', label: 'Связь с поддержкой', open: () => QZ.forms?.supportForm?.() },
      { id: 'update', icon: 'download', label: 'Обновление', open: () => QZ.update?.sheet() },
    ],
  ];
}

export function openProfileOrSignIn(): void {
  if (QZ.server?.signedIn()) QZ.profile?.mine();
  else QZ.forms?.accountSheet?.();
}
