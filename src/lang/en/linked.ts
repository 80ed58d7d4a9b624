/**
 * Portfolios that follow an exchange account or a wallet: reading them, storing their keys, and the notes of their
 * operations.
 */
export default {
  Кошелёк: 'Wallet',
  'Кошелёк {c}': '{c} wallet',
  'Брокер · Binance': 'Broker · Binance',
  'Это портфель кошелька {a}: активы и операции приходят из блокчейна сами. Добавить их вручную нельзя.':
    'This is the portfolio of the wallet {a}: assets and operations come from the blockchain automatically. They can’t be added manually.',
  'Это API-портфель {ex}: активы и операции приходят со счёта сами. Добавить их вручную нельзя.':
    'This is an API portfolio of {ex}: assets and operations come from the account automatically. They can’t be added manually.',
  'Это не API-портфель': 'This is not an API portfolio',
  'Эта биржа пока не поддерживается': 'This exchange isn’t supported yet',
  'Эта сеть пока не поддерживается': 'This network isn’t supported yet',
  'Неверный адрес кошелька': 'Invalid wallet address',
  'Это подключение больше не поддерживается': 'This connection is no longer supported',
  'Подключение {ex} больше не поддерживается. Портфель можно сделать обычным: «Ещё» → «Сделать обычным портфелем».':
    'The {ex} connection is no longer supported. You can make the portfolio a regular one: “More” → “Make it a regular portfolio”.',

  // Notes of operations
  'Комиссия сети': 'Network fee',
  'Комиссия за вывод': 'Withdrawal fee',
  'Остаток до начала истории {ex}': 'Balance before the {ex} history begins',
  'Остаток до начала истории адреса': 'Balance before the address’s history begins',
  'Баланс адреса при подключении': 'Balance of the address when it was connected',
  'средняя цена — по данным {ex}': 'average price according to {ex}',
  'Поступление без записи в истории {ex}: ключ не читает пополнения':
    'Funds received with no record in the {ex} history: the key can’t read deposits',
  'Вывод без записи в истории {ex}: перевод на фьючерсы, к брокеру или вывод, который ключ не читает':
    'Funds sent with no record in the {ex} history: a transfer to futures or to the broker, or a withdrawal that the key can’t read',
  'Вывод без записи в истории {ex}: перевод на субсчёт, стейкинг или переименование монеты':
    'Funds sent with no record in the {ex} history: a transfer to a sub-account, staking or a renamed coin',
  'Изменение баланса адреса: пополнение или вывод': 'Change of the address’s balance: a deposit or a withdrawal',
  'Изменение по данным {ex}: пополнение, вывод или перевод':
    'Change according to {ex}: a deposit, a withdrawal or a transfer',
  'Изменение по данным {ex}: проценты, комиссии, фьючерсы, переводы':
    'Change according to {ex}: interest, fees, futures, transfers',
  'Перевод на фьючерсы': 'Transfer to futures',
  'Перевод с фьючерсов': 'Transfer from futures',
  'Перевод в кошелёк Funding': 'Transfer to the Funding wallet',
  'Перевод из кошелька Funding': 'Transfer from the Funding wallet',
  'Перевод на маржинальный счёт': 'Transfer to the margin account',
  'Перевод с маржинального счёта': 'Transfer from the margin account',
  'Перевод на основной счёт брокера': 'Transfer to the broker’s main account',
  'Перевод с основного счёта брокера': 'Transfer from the broker’s main account',
  'Перевод на другой субсчёт': 'Transfer to another sub-account',
  'Перевод с другого субсчёта': 'Transfer from another sub-account',

  // Keys
  'Неверный API-ключ': 'Invalid API key',
  'Неверный секретный ключ': 'Invalid secret key',
  'Введите кодовую фразу ключа': 'Enter the key’s passphrase',
  'Неверная кодовая фраза ключа': 'Wrong passphrase for the key',
  'Неизвестный адрес биржи': 'Unknown exchange address',
  'На этом устройстве нет защищённого хранилища ключей': 'This device has no secure key storage',
  'Не удалось сохранить ключ': 'Couldn’t save the key',
  'Ключ не подошёл': 'The key didn’t work',
  'Ключ не подключён на этом устройстве': 'The key isn’t connected on this device',
  'Ключ не найден на этом устройстве': 'The key wasn’t found on this device',
  'Ключ не читается на этом устройстве — подключите его заново':
    'The key can’t be read on this device — connect it again',
  'Запрос не разрешён: приложение только читает данные': 'Request not allowed: the app only reads data',
  'У ключа есть право на вывод средств. Создайте на OKX ключ без права вывода — лучше только для чтения (Read).':
    'The key has withdrawal permission. Create a key on OKX without it — preferably read-only (Read).',
  'У ключа есть право на вывод средств. Создайте ключ без права вывода — лучше только для чтения (Read).':
    'The key has withdrawal permission. Create a key without it — preferably read-only (Read).',
  'У ключа есть право торговли. Приложению достаточно права «Чтение» — так безопаснее.':
    'The key has trading permission. The app only needs “Read”, which is safer.',
  'У ключа нет права торговли. Создайте на бирже ключ с правами «Чтение» и «Торговля» — без права вывода.':
    'The key has no trading permission. Create a key on the exchange with “Read” and “Trade” — and without withdrawals.',
  'У ключа нет прав на чтение': 'The key has no read permission',

  // Messages about errors that exchanges report
  'Некорректный ответ биржи': 'Invalid response from the exchange',
  'Биржа не ответила вовремя': 'The exchange didn’t answer in time',
  'Слишком много запросов — повторите чуть позже': 'Too many requests — try again a little later',
  'Неверное время запроса — проверьте часы устройства': 'Wrong request time — check the device’s clock',
  'Неверная подпись — проверьте секретный ключ': 'Invalid signature — check the secret key',
  'OKX временно недоступна': 'OKX is temporarily unavailable',
  'Ключ заморожен — проверьте его на OKX': 'The key is frozen — check it on OKX',
  'Ключ создан для другой среды OKX (демо или основная)': 'The key was made for another OKX environment (demo or live)',
  'Ваш IP-адрес не разрешён для этого ключа': 'Your IP address isn’t allowed for this key',
  'Ключа не существует — возможно, он удалён на OKX': 'The key doesn’t exist — it may have been deleted on OKX',
  'Такой пары нет на OKX': 'OKX has no such pair',
  'Такой пары нет на Binance': 'Binance has no such pair',
  'Binance не отвечает из вашего региона — это ограничение самой биржи':
    'Binance doesn’t answer in your region — that is the exchange’s own restriction',
  'Binance не принял ключ': 'Binance rejected the key',
  'Binance не принял ключ: неверный ключ, IP-адрес не разрешён для ключа или у ключа нет права на чтение':
    'Binance rejected the key: it is invalid, the IP address isn’t allowed for it, or it has no read permission',

  // Orders and Earn
  'Биржа не ответила: запрос мог быть выполнен. Проверьте заявки и баланс, прежде чем повторять.':
    'The exchange didn’t answer: the request may have gone through. Check your orders and balance before you try again.',
  'Обновите приложение: торговля по API есть в версии 4.7.0 и новее':
    'Update the app: trading through the API needs version 4.7.0 or later',
  'Торговля этим ключом не разрешена на этом устройстве': 'Trading with this key isn’t allowed on this device',
  'Неверное количество или цена': 'Invalid quantity or price',
  'Такая пара не поддерживается: только спот к USDT, USDC и другим':
    'This pair isn’t supported: only spot pairs against USDT, USDC and others',
  'Неверное направление сделки': 'Invalid trade side',
  'Неверный тип заявки': 'Invalid order type',
  'Неверный номер заявки': 'Invalid order number',
  'Неверная монета': 'Invalid coin',
  'Неверный продукт Earn': 'Invalid Earn product',
  'Неверная позиция стейкинга': 'Invalid staking position',
  'Такой запрос приложение не отправляет': 'The app doesn’t send such a request',
  'Недостаточно средств на счёте': 'Not enough funds in the account',
  'Сумма заявки меньше минимальной для этой пары': 'The order is below this pair’s minimum',
  'Количество должно быть кратно шагу лота пары': 'The quantity must be a multiple of the pair’s lot size',
  'Количество или цена не подходят под правила пары (шаг лота, минимальная сумма)':
    'The quantity or price doesn’t fit the pair’s rules (lot size, minimum amount)',
  'Binance отклонил заявку: возможно, недостаточно средств':
    'Binance rejected the order: there may not be enough funds',
  'Заявку не удалось отменить: она уже исполнена или отменена':
    'Couldn’t cancel the order: it has already been filled or canceled',
  'ставка {r}%': 'rate {r}%',
  'досрочный вывод закрыт': 'no early redemption',
  выводится: 'being redeemed',
};
