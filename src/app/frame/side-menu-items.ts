/** What stands in the side menu. An item whose page or sheet isn't part of the build is left out. */
import { QZ } from '../../foundation/qz';
import { FEATURES } from '../pages/gates';
import { go } from '../pages/go';
import { openFeature } from '../pages/open-page';
import { state } from '../state';
import { views } from '../views';

export interface MenuItem {
  id: string;
  icon: string;
  /** A phrase to translate. */
  label: string;
  /** Only an administrator sees it. */
  hidden?: boolean;
  open(): void;
}

function openPage(id: string): void {
  QZ.term?.home();
  if (state.view === id) return;
  if (id in FEATURES) openFeature(id, { dir: 1 });
  else go(id, { dir: 1 });
}

function page(id: string, icon: string, label: string): MenuItem[] {
  const feature = id in FEATURES ? QZ.cond?.feature(id) : undefined;
  if (!views[id] || feature?.visible === false) return [];
  return [{ id, icon, label, hidden: feature?.hidden ?? false, open: () => openPage(id) }];
}

function sheet(id: string, icon: string, label: string, open: (() => void) | undefined): MenuItem[] {
  return open ? [{ id, icon, label, open }] : [];
}

/** Two groups, parted by a line. */
export function menuItems(): [MenuItem[], MenuItem[]] {
  const { forms, update } = QZ;
  return [
    [
      ...page('overview', 'overview', 'Главное'),
      ...sheet('alerts', 'bell', 'Уведомления', forms?.alertsSheet && (() => forms.alertsSheet?.())),
      ...page('markets', 'globe', 'Рынки'),
      ...page('library', 'book', 'Библиотека'),
      ...page('bot', 'bot', 'Торговый бот'),
    ],
    [
      ...page('settings', 'settings', 'Настройки'),
      ...sheet('data', 'excel', 'Экспорт и импорт', forms?.dataSheet && (() => forms.dataSheet?.())),
      ...sheet('donate', 'heart', 'Пожертвование', forms?.donateSheet && (() => forms.donateSheet?.())),
      ...sheet('support', 'chat', 'Связь с поддержкой', forms?.supportForm && (() => forms.supportForm?.())),
      ...sheet('update', 'download', 'Обновление', update && (() => update.sheet())),
    ],
  ];
}

/** The own profile, or the way to an account. */
export function openAccount(): void {
  if (QZ.server?.signedIn() && QZ.profile) QZ.profile.mine();
  else QZ.forms?.accountSheet?.();
}
