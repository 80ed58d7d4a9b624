/** The main screens. */
export default {
  'Портфель пока пуст. Задайте категории и план, добавьте активы — дальше приложение само считает стоимость, доход и отклонение от плана по котировкам в реальном времени.':
    'The portfolio is still empty. Set categories and a plan, add assets — from then on the app calculates the value, the profit and the deviation from the plan automatically, from live quotes.',
  'Категории и план': 'Categories and plan',
  'Настроить портфель': 'Set up the portfolio',
  'Добавить актив': 'Add an asset',
  'Загрузить встроенные данные': 'Load the built-in data',
  'Восстановить копию': 'Restore a backup',

  'Общая стоимость портфеля': 'Total portfolio value',
  'Сменить валюту': 'Change currency',
  Период: 'Period',
  'Период времени': 'Time period',
  День: 'Day',
  Неделя: 'Week',
  Месяц: 'Month',
  Год: 'Year',
  Всё: 'All',
  'за день': 'today',
  'за неделю': 'past week',
  'с начала месяца': 'month to date',
  'с начала года': 'year to date',
  'за всё время': 'all time',
  'За 30 дней': 'Last 30 days',
  Пусто: 'Empty',
  'Выбрать категорию': 'Choose category',
  'Карточка в «Обзоре»': 'Card on the “Overview”',
  'Какую категорию показывать рядом с доходностью.': 'Which category to show beside the return.',

  'Динамика портфеля': 'Portfolio over time',
  'Структура портфеля': 'Portfolio structure',
  Детализация: 'Details',
  'Все активы': 'All assets',
  'Показать все активы ({n})': 'Show all assets ({n})',
  'Последние операции': 'Latest operations',
  'Новых операций пока нет. Покупки, продажи и пополнения из вкладки «Операции» появятся здесь.':
    'No new operations yet. Purchases, sales and deposits from the “Operations” tab will appear here.',

  'Поиск по активам…': 'Search assets…',
  'Стоимость активов': 'Value of the assets',
  'Активов пока нет': 'No assets yet',
  'Добавьте первый актив кнопкой «Актив» выше.': 'Add the first one with the “Asset” button above.',

  Все: 'All',
  Показывать: 'Show',
  Группировка: 'Grouping',
  'По дням': 'By day',
  'По типу': 'By type',
  'По активу': 'By asset',
  'Без актива': 'No asset',
  'Завершённый стейкинг': 'Ended stakes',
  'Изменения стейкинга': 'Stake changes',
  'Состав категорий': 'Category composition',
  'Операций нет': 'No operations',
  'Добавьте покупку, продажу или пополнение — портфель и графики обновятся сразу.':
    'Add a purchase, a sale or a deposit — the portfolio and the charts update at once.',
  'Поиск: тикер, заметка…': 'Search: ticker, note…',
  Тип: 'Type',
  '{n} шт.': '{n}',

  'Группы и порядок операций': 'Groups and order of operations',
  'Группа операции': 'Group of the operation',
  'Добавить группу': 'Add a group',
  'Новая группа операций': 'New group of operations',
  'Название группы': 'Group name',
  Переименовать: 'Rename',
  'Удалить группу': 'Delete the group',

  'Покупка и продажа.': 'Buy and sell.',
  'Актив покупается за стейблкоины категории (или «Валютного фонда») либо за внешние деньги; при продаже деньги зачисляются туда же или выводятся.':
    'An asset is bought with stablecoins of its category (or of the “Currency fund”) or with money from outside; the money of a sale goes back there or is withdrawn.',
  'Пополнение и вывод.': 'Deposit and withdrawal.',
  'Деньги или монеты пришли извне либо ушли из портфеля. Это не доход и не убыток: доходность их не учитывает.':
    'Money or coins came from outside or left the portfolio. That is neither profit nor loss: the return doesn’t count them.',
  'Конвертация.': 'Conversion.',
  'Один актив меняется на другой одной операцией, например BTC → USDT.':
    'One asset becomes another in one operation, for example BTC → USDT.',
  'Доход.': 'Income.',
  'Стейкинг, проценты, дивиденды, airdrop: количество растёт, сумма входит в доходность.':
    'Staking, interest, dividends, an airdrop: the quantity grows and the sum counts toward the return.',
  'Корректировка и перераспределение.': 'Adjustment and reallocation.',
  'Корректировка задаёт фактическое количество актива в категории. Перераспределение переносит сумму из одной категории в другую.':
    'An adjustment sets the actual quantity of an asset in a category. A reallocation moves a sum from one category to another.',
  'Порядок.': 'Order.',
  'Удерживайте плитку и перетащите её, чтобы поменять порядок операций.':
    'Hold a tile and drag it to change the order of the operations.',
  'Комментарий.': 'Comment.',
  'У каждой операции есть поле «Комментарий» — туда можно записать всё, что хотите запомнить.':
    'Every operation has a “Comment” field for whatever you want to remember.',
  'Все последние операции': 'All',
};
