/**
 * Pairs the Russian texts for reading Excel files, exporting and importing, backups and choosing a
 * period with their English wording. The entries are grouped by task, but the groups have no
 * effect: the whole object is registered as one area by src/lang/en/index.ts. Counted nouns such
 * as 'day|days' hold the singular before the bar and the plural after it, so 1 goes with “day” and
 * 5 with “days”; both halves have to stay, in that order. Other texts avoid the choice by putting
 * a label first, as in “days: {n}”.
 */
export default {
  // Files that can't be read
  'Файл не является ZIP/XLSX архивом': 'The file isn’t a ZIP/XLSX archive',
  'ZIP: повреждён каталог': 'ZIP: the directory is damaged',
  'ZIP: данные повреждены': 'ZIP: the data is damaged',
  'ZIP: неподдерживаемое сжатие': 'ZIP: unsupported compression',
  'ZIP: архив защищён паролем': 'ZIP: the archive is password-protected',
  'Файл слишком велик': 'The file is too large',
  'Это не книга Excel (.xlsx)': 'This isn’t an Excel workbook (.xlsx)',
  'В файле «{f}» не найден лист с динамикой портфеля ($, Руб, BTC)':
    'The file “{f}” has no sheet with the portfolio’s history ($, RUB, BTC)',
  'Это сводные файлы по месяцам, а не дневная динамика. Выберите месячные отчёты.':
    'These files are month-by-month summaries, not daily history. Choose the monthly reports.',

  // Export and import
  дней: 'day|days',
  операций: 'operation|operations',
  активов: 'asset|assets',
  'не создавалась': 'never made',
  'Импорт: {n} файл(ов), {a} — {b} ({d} дн.)': 'Files imported: {n}, {a} — {b} ({d} d)',
  'Вы вошли в аккаунт: копия данных хранится и на сервере и вернётся при входе на новом устройстве. Файл копии — запасной путь.':
    'You’re signed in: a copy of your data is also kept on the server and comes back when you sign in on a new device. The backup file is a fallback.',
  'Без аккаунта данные хранятся только на этом устройстве.':
    'Without an account, your data is kept only on this device.',
  'При смене устройства или переустановке приложения восстановить их можно только из файла резервной копии. Сохраните его в надёжное место: облако, почту, компьютер.':
    'If you change your device or reinstall the app, only a backup file can bring it back. Keep that file somewhere safe: in the cloud, your email or on another device.',
  Экспорт: 'Export',
  Импорт: 'Import',
  'Резервная копия': 'Backup',
  'Файл .json со всеми портфелями, историей и настройками':
    'A .json file with all your portfolios, history and settings',
  'Экспорт в Excel': 'Export to Excel',
  'Книга в формате ваших таблиц: активы, динамика, операции':
    'A workbook laid out like your own: assets, history, operations',
  'Восстановить из копии': 'Restore from a backup',
  'Вернуть все данные из файла .json': 'Bring back all data from a .json file',

  // Backup and restore
  'Резервная копия сохранена': 'Backup saved',
  'Копия сохранена не полностью. Не удалось прочитать портфели: {n}':
    'The backup is incomplete. These portfolios couldn’t be read: {n}',
  'Файл не похож на резервную копию': 'This file doesn’t look like a backup',
  'Восстановить данные?': 'Restore the data?',
  'Текущие данные будут заменены копией от {d} ({n} дней, {o} операций).':
    'Your current data will be replaced by the backup from {d} (days: {n}, operations: {o}).',
  'В копии ещё портфели: {n} — они тоже восстановятся.':
    'More portfolios in the backup: {n} — they’ll be restored too.',
  'Будет заменён открытый портфель «{n}».': 'The open portfolio, “{n}”, will be replaced.',
  Восстановить: 'Restore',
  'Данные восстановлены': 'Data restored',
  'Данные восстановлены не полностью. В копии повреждены портфели: {n}':
    'Not everything was restored. These portfolios are damaged in the backup: {n}',

  // The workbook of a period
  'Файл в формате ваших книг: «Активы», «Динамика всех активов», «Распределение активов», «Общая динамика», «Состав портфеля», графики и журнал операций.':
    'A file laid out like your own workbooks: assets, their history, allocation, overall history, portfolio composition, charts and the journal of operations.',
  'С начала года': 'Year to date',
  'Листы с графиками': 'Sheets with charts',
  'Линейные графики стоимости и категорий': 'Line charts of the value and the categories',
  'Включить сегодняшний день': 'Include today',
  'Текущие значения по живым ценам': 'Current values at live prices',
  Файл: 'File',
  Экспортировать: 'Export',
  'Операции есть с {a}, а стоимость по дням посчитана с {b}.':
    'Operations go back to {a}; the daily value is counted from {b}.',
  'Читаем копию…': 'Reading the backup…',
  'Восстанавливаем данные…': 'Restoring the data…',
  'Листы и заголовки книги — на русском: по ним её читает импорт.':
    'The workbook’s sheets and headings are in Russian: the import reads them.',
  'Формирование Excel…': 'Building the Excel file…',
  'Сохранено: {f}': 'Saved: {f}',
  'Ошибка экспорта: {e}': 'Export failed: {e}',

  // Choosing a period
  'Период анализа': 'Analysis period',
  'Этот месяц': 'This month',
  'Прошлый месяц': 'Last month',
  '3 месяца': '3 months',
  'Этот год': 'This year',
  'Всё время': 'All time',
  С: 'From',
  По: 'To',
  'История доступна с {d}': 'History is available from {d}',
  Применить: 'Apply',
  'Проверьте даты': 'Check the dates',
};
