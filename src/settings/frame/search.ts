/** The index of all settings and the search in it. */
import { T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { type SettingsGroupId, SETTINGS_GROUPS } from './groups';

/**
 * `key` is the `data-key` of the setting's row. `words` are other words by which the setting can be found. `title` and
 * `words` are phrases to translate.
 */
export type SettingsSearchEntry = readonly [key: string, title: string, group: SettingsGroupId, words: string];

/**
 * The search entry for export and import. Users look for these in the settings, although they are in the app's menu.
 */
export const FILES_ENTRY = 'files';

const SETTINGS_INDEX: readonly SettingsSearchEntry[] = [
  ['accprofile', 'Профиль', 'account', 'фото аватар имя ник'],
  ['accsync', 'Синхронизация', 'account', 'синхронизация копия облако резервная'],
  ['accrestore', 'Восстановить из аккаунта', 'account', 'Три последние копии дневника'],
  ['accmail', 'Почта для входа — сменить', 'account', 'почта email адрес'],
  ['accpw', 'Сменить пароль', 'account', 'пароль'],
  ['accdel', 'Выйти', 'account', 'выйти выход'],
  ['accout', 'Выйти на всех устройствах', 'account', 'выйти устройства сессии'],
  ['accdel', 'Удалить аккаунт', 'account', 'удалить аккаунт'],
  ['theme', 'Тема', 'look', 'тёмная светлая системная ночь день'],
  ['skins', 'Кастомные темы', 'look', 'осень петербург футбол стандартная уолл-стрит газета анимация настроение'],
  ['lang', 'Язык', 'look', 'русский english 中文 language'],
  ['tz', 'Часовой пояс', 'look', 'время utc gmt москва зона time zone'],
  ['scale', 'Масштаб интерфейса', 'look', 'размер шрифт крупнее мельче'],
  ['dcur', 'Валюты отображения', 'money', 'доллар рубль биткоин тенге евро гривна usd rub btc usdt usdc валюта страна'],
  ['fx', 'Курс валюты', 'money', 'курс доллара bestchange цб рф нацбанк свой курс обменник банк'],
  ['poll', 'Частота обновления', 'quotes', 'секунды котировки цены'],
  ['keepon', 'Не гасить экран', 'quotes', 'экран подставка'],
  ['route', 'Маршрут котировок', 'quotes', 'сервер напрямую авто vpn'],
  ['ping', 'Проверить соединение', 'quotes', 'связь интернет'],
  ['cache', 'Кэш свечей', 'quotes', 'графики часовые'],
  ['arch', 'Архив свечей активов', 'quotes', 'история графики очистить'],
  ['pfname', 'Название открытого портфеля', 'portfolio', 'имя портфель'],
  ['cats', 'Категории и план структуры', 'portfolio', 'категории план доли вкладка портфель'],
  ['assets', 'Активы и символы', 'portfolio', 'тикер архив символ'],
  ['tour', 'Краткое обучение', 'portfolio', 'подсказки обучение'],
  ['tray', 'Закрывать в трей', 'quotes', 'трей windows'],
  ['auto', 'Запускать вместе с Windows', 'quotes', 'автозапуск windows'],
  ['update', 'Проверить обновления', 'about', 'обновление версия скачать apk новая'],
  ['whatsnew', 'Что нового', 'about', 'изменения новое версия обновление история'],
  ['support', 'Написать в поддержку', 'about', 'ошибка вопрос идея помощь'],
  ['version', 'Версия', 'about', 'о программе версия'],
  [FILES_ENTRY, 'Экспорт и импорт', 'about', 'Восстановить из копии'],
  ['wipe', 'Удалить все данные', 'about', 'сброс очистить удалить'],
  ['pin', 'Код для входа', 'security', 'пин pin пароль блокировка код вход'],
  ['bio', 'Вход по отпечатку', 'security', 'отпечаток палец биометрия сканер'],
  ['lockafter', 'Блокировать', 'security', 'время блокировка фон'],
  ['totp', 'Аутентификатор', 'security', 'двухфакторная 2fa google authenticator яндекс ключ totp защита аккаунта'],
  ['tg', 'Telegram', 'security', 'телеграм телеграмм бот коды входа уведомления привязать отвязать'],
  [
    'official',
    'Официальные каналы',
    'security',
    'канал бот поддержка почта email мошенники обман telegram телеграм официальный',
  ],
  ['sessions', 'Активные сеансы', 'security', 'сеансы сессии устройства вход завершить выйти чужой'],
  ['e2e', 'Сквозное шифрование копии', 'security', 'шифрование e2e сквозное ключ копия сервер приватность'],
];

/** Settings that appear only after another one is switched on. Until then, the search offers that other one. */
const PARENT_ROWS: ReadonlyMap<string, string> = new Map([
  ['bio', 'pin'],
  ['lockafter', 'pin'],
]);

export function getSettingsGroupTitle(id: SettingsGroupId): string {
  return T(SETTINGS_GROUPS.find((group) => group.id === id)?.title ?? '');
}

const removeSpaces = (text: string): string => text.replaceAll(/\s/g, '');

function filterEntries(wanted: string, normalize: (text: string) => string): SettingsSearchEntry[] {
  return SETTINGS_INDEX.filter(([, title, group, words]) =>
    normalize(normalizeForSearch([T(title), title, T(words), words, getSettingsGroupTitle(group)].join(' '))).includes(
      normalize(wanted),
    ),
  );
}

/**
 * Returns the settings that match the text and are available now. Russian words match in every language, and spaces are
 * ignored if nothing matches otherwise: "logout" finds "log out".
 */
export function searchSettings(
  searchText: string,
  isRowAvailable: (row: SettingsSearchEntry) => boolean,
): SettingsSearchEntry[] {
  const wanted = normalizeForSearch(searchText.trim());
  if (!wanted) return [];
  const asTyped = filterEntries(wanted, (text) => text);
  const hits = (asTyped.length > 0 ? asTyped : filterEntries(wanted, removeSpaces)).flatMap((hit) =>
    isRowAvailable(hit)
      ? [hit]
      : SETTINGS_INDEX.filter((row) => row[0] === PARENT_ROWS.get(hit[0]) && isRowAvailable(row)),
  );
  return [...new Set(hits)];
}
