/** Several portfolios, and combined portfolios. */
export default {
  Портфели: 'Portfolios',
  '«{n}»': '“{n}”',
  открыт: 'open',
  общий: 'combined',
  обычный: 'regular',
  'портфелей: {n}': 'portfolios: {n}',
  'операций: {n}': 'operations: {n}',
  'обновлён {t}': 'updated {t}',
  'Другие портфели · {n}': 'Other portfolios · {n}',
  'Свернуть список': 'Collapse the list',

  'Открыт портфель «{n}»': 'Portfolio “{n}” is open',
  'Не удалось открыть портфель': 'Couldn’t open the portfolio',
  'Не удалось удалить портфель': 'Couldn’t delete the portfolio',
  'Неверный формат резервной копии': 'Invalid backup format',

  'Тип портфеля': 'Portfolio type',
  Обычный: 'Regular',
  'Активы и операции вы добавляете сами': 'You add assets and operations yourself',
  'Через API биржи': 'Through an exchange’s API',
  'OKX и Binance (через брокера): счёт сам заполняет портфель, доступ только на чтение':
    'OKX and Binance (through a broker): the account fills the portfolio automatically, access is read-only',
  'По адресу кошелька': 'By wallet address',
  'Bitcoin, Ethereum и сети EVM, Tron, Solana, TON, Litecoin: баланс из блокчейна, без ключей':
    'Bitcoin, Ethereum and EVM networks, Tron, Solana, TON, Litecoin: the balance from the blockchain, no keys',
  'Сумма нескольких портфелей: активы, история и графики вместе':
    'Several portfolios added up: assets, history and charts together',
  'Какие портфели сложить': 'Which portfolios to add up',
  'Например, «Долгосрок» или «Семейный»': 'For example, “Long-term” or “Family”',
  'У нового портфеля свои активы, категории, история и операции. Тема, язык, курс доллара, котировки и оповещения — общие. Переключаться между портфелями можно в меню — значок приложения слева вверху.':
    'A new portfolio has its own assets, categories, history and operations. The theme, language, dollar rate, quotes and alerts are shared. Switch between portfolios in the menu — the app’s icon at the top left.',
  'Введите название': 'Enter a name',
  'Портфель с таким названием уже есть': 'There is already a portfolio with this name',
  'Выберите хотя бы два портфеля': 'Choose at least two portfolios',
  'Создан портфель «{n}»': 'Portfolio “{n}” created',
  'Создан общий портфель «{n}»': 'Combined portfolio “{n}” created',

  'Это единственный портфель. Чтобы удалить его, сначала создайте другой.':
    'This is the only portfolio. To delete it, create another one first.',
  'Удалить портфель «{n}»?': 'Delete portfolio “{n}”?',
  'Его активы, история и операции будут удалены с этого устройства. Остальные портфели не изменятся.':
    'Its assets, history and operations will be deleted from this device. The other portfolios won’t change.',
  'Его активы, история и операции будут удалены из аккаунта и со всех ваших устройств. Остальные портфели не изменятся.':
    'Its assets, history and operations will be deleted from your account and all your devices. The other portfolios won’t change.',
  'Он исчезнет и из этих общих портфелей: {list}.': 'It will also disappear from these combined portfolios: {list}.',
  'Он сейчас открыт — после удаления откроется «{n}».': 'It is open now — after it is deleted, “{n}” opens.',
  'Удалятся и оповещения о его стоимости: {n}.': 'Alerts on its value will be deleted too: {n}.',
  'Портфель удалён': 'Portfolio deleted',
  'Портфель удалён — открыт «{n}»': 'Portfolio deleted — “{n}” is open',

  'Складывает портфели: {n}': 'Adds up portfolios: {n}',
  'собран {t}': 'added up {t}',
  'Общий портфель обновлён': 'Combined portfolio updated',
  'Ещё не обновлялся': 'Not updated yet',
  'В общем портфеле нет портфелей — добавьте их в «Состав».':
    'The combined portfolio has no portfolios — add them in “Composition”.',
  'Удалённых портфелей в составе: {n} — они не учитываются.':
    'Deleted portfolios among its members: {n} — they aren’t counted.',
  'Портфель API обновляется со счёта, когда открыт он сам: здесь — данные его последнего обновления, цены — текущие.':
    'An API portfolio is updated from its account while it is open itself: here you see its last update, at current prices.',
  'Это общий портфель: он складывает портфели {list}. Операции и активы добавляются в них самих.':
    'This is a combined portfolio: it adds up the portfolios {list}. Operations and assets are added in those portfolios.',
  'Это общий портфель: он складывает другие портфели. Операции и активы добавляются в них самих.':
    'This is a combined portfolio: it adds up other portfolios. Operations and assets are added in those portfolios.',
  'Состав общего портфеля': 'Members of the combined portfolio',
  'Отметьте портфели, которые нужно сложить.': 'Select the portfolios to add up.',
  'Сначала создайте хотя бы два портфеля.': 'Create at least two portfolios first.',
  'Состав сохранён': 'Members saved',
};
