/**
 * Pairs the Russian texts shared by basic parts of the app, such as relative times, connection
 * errors, saving and opening files, and language search, with English. Times use short units, so 1
 * and 5 read “1 min ago” and “5 min ago” without a plural form. A portfolio file that didn't open
 * at all and one that opened with records skipped have separate texts; both promise that the old
 * file is kept as {name}. '{a}: {b}' maps to itself, which still gives other languages an English
 * text to attach their own punctuation to.
 */
export default {
  'только что': 'just now',
  '{n} сек назад': '{n} s ago',
  '{n} мин назад': '{n} min ago',
  '{n} ч назад': '{n} h ago',

  'Нет соединения': 'No connection',
  'Сервер приложения не получил данные': 'The app server received no data',
  'Некорректный ответ сервера': 'Invalid server response',

  'Не удалось сохранить портфель': 'Couldn’t save the portfolio',
  'Портфель не читается': 'The portfolio can’t be read',
  'Его файл повреждён и не открылся. Он сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.':
    'Its file is damaged and didn’t open. It is kept separately as “{name}”, nothing in it was deleted. If you have a backup, restore the portfolio from it.',
  'Портфель открылся не полностью': 'The portfolio opened only in part',
  'Часть записей в его файле повреждена и пропущена. Прежний файл сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.':
    'Some records in its file are damaged and were skipped. The earlier file is kept separately as “{name}”, nothing in it was deleted. If you have a backup, restore the portfolio from it.',
  'Сохранить файл': 'Save the file',
  'Не удалось сохранить файл': 'Couldn’t save the file',
  'Не удалось сохранить в галерею': 'Couldn’t save to the gallery',
  'Не удалось сохранить': 'Couldn’t save',
  'Не удалось скопировать картинку': 'Couldn’t copy the picture',
  'Не удалось открыть файл': 'Couldn’t open the file',

  'Загрузка…': 'Loading…',
  'Поиск языка': 'Search languages',
  'Ничего не найдено': 'Nothing found',
  '{a}: {b}': '{a}: {b}',
};
