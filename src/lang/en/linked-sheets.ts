/**
 * Connecting an exchange account by its API key or a wallet by its address, the details of a connection, and trading
 * with stored keys.
 */
export default {
  'Остановить загрузку': 'Stop loading',
  'Загрузка остановлена': 'Loading stopped',
  'Поддержка Jovimar отключила привязку API биржи {ex} к вашему аккаунту. Ключ удалён с этого устройства, портфель биржи больше не обновляется.':
    'Jovimar’s support has turned off the link of the {ex} API to your account. The key has been deleted from this device, and the exchange’s portfolio no longer updates.',
  'Удалите этот ключ и на самой бирже. Если вы не обращались в поддержку — напишите нам: «Настройки» → «О приложении» → «Написать в поддержку».':
    'Delete this key on the exchange too. If you didn’t contact support, write to us: “Settings” → “About” → “Contact support”.',
  'Привязка API отключена': 'API link turned off',
  'изменения баланса — с {d}': 'balance changes since {d}',
  'история с {d}': 'history since {d}',
  'Адрес {a}': 'Address {a}',
  'публичные данные блокчейна': 'public blockchain data',
  'Ключ {h}': 'Key {h}',
  'торговля разрешена': 'trading allowed',
  'только чтение': 'read-only',
  'операций со счёта: {n}': 'operations from the account: {n}',
  'Поступлений без записи в истории: {n} — ключ не читает пополнения':
    'Inflows without a record in the history: {n} — the key can’t read deposits',
  'Портфель больше не обновляется со счёта. Его активы и операции сохранены; сделайте его обычным портфелем, чтобы менять их вручную.':
    'The portfolio no longer updates from the account. Its assets and operations are kept; make it a regular portfolio to change them manually.',
  'Данные этого портфеля приходят с устройства, где подключён ключ (через облачную копию). Чтобы обновлять портфель и отсюда, подключите ключ и на этом устройстве.':
    'This portfolio’s data comes from the device where the key is connected (through the cloud copy). To update it from here too, connect the key on this device.',
  'Заменить ключ': 'Replace key',
  'Подключить ключ': 'Connect key',
  Торговля: 'Trading',
  'Загружаем историю кошелька…': 'Loading the wallet’s history…',
  'Загружаем историю счёта…': 'Loading the account’s history…',
  'Подключение {ex} больше не поддерживается': 'The {ex} connection is no longer supported',
  'Обновляем данные кошелька…': 'Updating the wallet’s data…',
  'Обновляем данные со счёта…': 'Updating from the account…',
  'Обновлено {t}': 'Updated {t}',
  'сейчас в «{c}»': 'now in “{c}”',
  'Сюда попадают новые монеты счёта. Чтобы перенести монету, отметьте её в другой категории.':
    'New coins of the account land here. To move a coin, select it in another category.',
  'Снятая отметка вернёт монету в «{c}».': 'A coin that you deselect returns to “{c}”.',
  'Монеты счёта': 'Coins of the account',
  'Монет на счёте пока нет.': 'There are no coins in the account yet.',
  'Фонд — доллары и стейблкоины счёта.': 'The fund holds the account’s dollars and stablecoins.',
  '{t} — в категории «{c}»': '{t} is now in “{c}”',
  'Категория {t}': 'Category of {t}',
  'Монета переходит в категорию вместе со своей историей; доллары и стейблкоины счёта остаются в фонде.':
    'A coin takes its history along to the category; the account’s dollars and stablecoins stay in the fund.',
  'Это ключ другого счёта {ex}. Нужен ключ того счёта, к которому подключён портфель.':
    'This key belongs to another {ex} account. Use a key of the account that the portfolio is connected to.',
  'Не удалось загрузить данные': 'Couldn’t load the data',
  'Создайте на бирже API-ключ только для чтения («Read»): на OKX — профиль → «API», для Binance — в кабинете брокера → «API» → «New API key».':
    'Create a read-only API key (“Read”) on the exchange: on OKX under profile → “API”; for Binance in the broker’s dashboard → “API” → “New API key”.',
  'Право вывода не включайте — ключ с ним приложение не примет. Торговля тоже не нужна.':
    'Don’t enable withdrawals: the app won’t accept such a key. Trading isn’t needed either.',
  'Вставьте сюда API Key и Secret Key (у OKX — ещё кодовую фразу). Биржу приложение узнает по самому ключу: у OKX он с дефисами, у Binance — 64 буквы и цифры.':
    'Paste the API Key and Secret Key here (for OKX, the passphrase too). The app tells the exchange by the key: OKX’s has hyphens, Binance’s is 64 letters and digits.',
  'Откройте OKX (сайт или приложение) → профиль → «API» → «Создать ключ API».':
    'Open OKX (the site or the app) → profile → “API” → “Create API key”.',
  'Права: отметьте только «Чтение» (Read). «Торговлю» и «Вывод» не включайте — ключ с правом вывода приложение не примет.':
    'Permissions: select only “Read”. Don’t enable “Trade” or “Withdraw”: the app won’t accept a key that can withdraw.',
  'Придумайте кодовую фразу (Passphrase). Секретный ключ OKX покажет один раз — сохраните его.':
    'Choose a passphrase. OKX shows the secret key only once, so save it.',
  'Вставьте сюда API Key, Secret Key и кодовую фразу.': 'Paste the API Key, Secret Key and passphrase here.',
  'Откройте кабинет брокера и выберите вверху биржу Binance.':
    'Open the broker’s dashboard and choose the Binance exchange at the top.',
  'Раздел «API» → «New API key»: дайте ключу имя и оставьте только «Read access» (чтение). «Trade access» не включайте, поле IP-адресов оставьте пустым.':
    '“API” → “New API key”: name the key and leave only “Read access”. Don’t enable “Trade access”, and leave the IP address field empty.',
  'Подтвердите кодом Google Authenticator. Secret Key покажут один раз — сохраните его.':
    'Confirm with a Google Authenticator code. The Secret Key is shown only once, so save it.',
  'Вставьте сюда API Key и Secret Key. Подойдёт и ключ, созданный на самой Binance: только чтение, без права вывода.':
    'Paste the API Key and Secret Key here. A key made on Binance itself works too: read-only, without withdrawals.',
  'Как получить ключ': 'How to get a key',
  'Похоже на ключ {ex}': 'Looks like a key from {ex}',
  'Не похоже на ключ OKX или Binance': 'Doesn’t look like an OKX or Binance key',
  'Сайт OKX': 'OKX site',
  'Вставьте ключ — биржа определится сама': 'Paste the key to detect the exchange',
  'только для OKX': 'OKX only',
  'Кодовая фраза (Passphrase)': 'API passphrase (Passphrase)',
  'Не удалось определить биржу по ключу. Выберите её вверху вручную.':
    'Couldn’t tell the exchange by the key. Choose it above.',
  'Введите API Key': 'Enter the API Key',
  'Похоже на ключ OKX — введите его кодовую фразу (Passphrase)':
    'This looks like an OKX key — enter its passphrase (the Passphrase field)',
  'Ключ подключён': 'Key connected',
  'Портфель «{n}» подключён к {ex}': 'Portfolio “{n}” is connected to {ex}',
  'История счёта загружена с {d}': 'The account’s history is loaded from {d}',
  'Портфель «{n}» подключён к {ex}. Введите ключ того же счёта.':
    'Portfolio “{n}” is connected to {ex}. Enter a key of the same account.',
  'Биржа или брокер': 'Exchange or broker',
  'Определить по ключу': 'Detect by key',
  'Ключ {ex}': '{ex} key',
  'Новый API-портфель': 'New API portfolio',
  'Проверяем ключ…': 'Checking the key…',
  'Ключ хранится только на этом устройстве, зашифрованный системой. Ни сервер приложения, ни облачная копия его не получают: запросы подписываются на устройстве и идут прямо на биржу. Разрешено только чтение — ордера, переводы и вывод запрещены в самом приложении.':
    'The key is kept only on this device, encrypted by the system. Neither the app server nor the cloud copy gets it: requests are signed on the device and go straight to the exchange. Only reading is allowed — orders, transfers and withdrawals are blocked in the app itself.',
  'Подключение по API': 'API connection',
  'Подключение по API доступно в приложении для Android и Windows: ключ хранится там в защищённом хранилище системы.':
    'API connections work in the Android and Windows apps, which keep the key in the system’s secure storage.',
  'Это похоже на сид-фразу или приватный ключ — не вводите их! Нужен только публичный адрес.':
    'This looks like a seed phrase or a private key — never enter those! Only the public address is needed.',
  'Не похоже на адрес кошелька': 'Doesn’t look like a wallet address',
  'Адрес сети {c}': '{c} address',
  'Это не адрес сети {c}': 'This is not an address on {c}',
  'Введите адрес кошелька': 'Enter the wallet address',
  'Не удалось определить сеть по адресу. Выберите её вручную.':
    'Couldn’t tell the network by the address. Choose it yourself.',
  'Портфель этого адреса уже есть': 'There is already a portfolio for this address',
  'Адрес кошелька открыт всем — по нему видно баланс, но нельзя ничего перевести. Никогда не вводите сид-фразу (12–24 слова) или приватный ключ: их не просит ни одно приложение для учёта.':
    'A wallet address is open to everyone: it shows the balance, but can’t move anything. Never enter a seed phrase (12–24 words) or a private key: no tracking app asks for them.',
  'Адрес кошелька': 'Wallet address',
  'Например, bc1q… или 0x…': 'For example, bc1q… or 0x…',
  Сеть: 'Network',
  'Определить по адресу': 'Detect by address',
  'Только публичный адрес.': 'The public address only.',
  'Bitcoin и Litecoin — баланс и вся история адреса. Ethereum и сети EVM (BNB Chain, Polygon, Arbitrum, Base, Optimism), Tron, Solana, TON — баланс монеты сети и известных токенов (USDT, USDC…), изменения записываются с момента подключения.':
    'Bitcoin and Litecoin: the balance and the address’s whole history. Ethereum and EVM networks (BNB Chain, Polygon, Arbitrum, Base, Optimism), Tron, Solana, TON: the balance of the network’s coin and of known tokens (USDT, USDC…), with changes recorded from the moment you connect.',
  'Портфель «{n}» следит за адресом {a}': 'Portfolio “{n}” follows the address {a}',
  'Портфель по адресу кошелька': 'Portfolio by wallet address',
  'Читаем адрес…': 'Reading the address…',
  'Адрес не прочитан: {e}': 'Couldn’t read the address: {e}',
  'Новых операций: {n}': 'New operations: {n}',
  'Данные обновлены': 'Data updated',
  'История счёта загружена: операции стоят в свои даты':
    'The account’s history is loaded: operations stand at their own dates',
  'Торговля этим ключом запрещена': 'Trading with this key is turned off',
  'Разрешить торговлю…': 'Allow trading…',
  'Купить или продать': 'Buy or sell',
  'Earn и стейкинг': 'Earn and staking',
  'Запретить торговлю': 'Turn trading off',
  'История кошелька загружена заново': 'The wallet’s history has been reloaded',
  'История счёта загружена заново': 'The account’s history has been reloaded',
  'Ключ будет удалён с этого устройства. Портфель и его операции останутся; чтобы снова обновлять его, ключ нужно будет ввести заново.':
    'The key will be deleted from this device. The portfolio and its operations stay; to update it again, you will have to enter the key again.',
  'Удалить ключ?': 'Delete the key?',
  'Не удалось удалить ключ': 'Couldn’t delete the key',
  'Ключ удалён с этого устройства': 'Key deleted from this device',
  'Отключить кошелёк?': 'Disconnect the wallet?',
  'Портфель перестанет обновляться из блокчейна. Его активы и операции останутся, и их можно будет менять вручную.':
    'The portfolio will stop updating from the blockchain. Its assets and operations stay, and you will be able to change them manually.',
  'Отключить API?': 'Disconnect the API?',
  'Портфель перестанет обновляться со счёта. Его активы и операции останутся, и их можно будет менять вручную. Ключ будет удалён с этого устройства, если он не нужен другим портфелям.':
    'The portfolio will stop updating from the account. Its assets and operations stay, and you will be able to change them manually. The key will be deleted from this device unless another portfolio needs it.',
  'Теперь это обычный портфель': 'This is a regular portfolio now',
  'Портфель обновляется со счёта {ex} сам: при запуске и каждые 5 минут, пока приложение открыто.':
    'The portfolio updates from the {ex} account automatically: at startup, and every 5 minutes while the app is open.',
  'Каждая транзакция адреса — пополнение или вывод в свой день, по цене закрытия того дня.':
    'Each transaction of the address is a deposit or a withdrawal on its own day, at that day’s closing price.',
  'Для этой сети приходит баланс: то, что было при подключении, — начальный остаток, а изменения после — пополнения и выводы.':
    'This network gives the balance: what was there when you connected is the opening balance, and later changes are deposits and withdrawals.',
  'Портфель обновляется из блокчейна сам: при запуске и каждые 5 минут, пока приложение открыто.':
    'The portfolio updates from the blockchain automatically: at startup, and every 5 minutes while the app is open.',
  'Загрузить историю заново': 'Reload the history',
  'Удалить ключ с этого устройства': 'Delete the key from this device',
  'Сделать обычным портфелем': 'Make it a regular portfolio',
  'Сделка на {ex}': 'Trade on {ex}',
  'Пополнение или вывод на {ex}': 'Deposit or withdrawal on {ex}',
  'Транзакция адреса в блокчейне': 'A transaction of the address on the blockchain',
  'Комиссия {ex}': '{ex} fee',
  'Сверка с балансом счёта {ex}': 'Reconciled with the {ex} account’s balance',
  'Изменение баланса адреса': 'A change of the address’s balance',
  'Поступление без записи в истории {ex}': 'An inflow without a record in the {ex} history',
  'Вывод без записи в истории {ex}': 'An outflow without a record in the {ex} history',
  'Операция одного из портфелей — изменить её можно в нём самом.':
    'This operation belongs to one of the portfolios, and can be changed there.',
  'Операция портфеля «{n}» — изменить или удалить её можно в нём самом.':
    'This operation belongs to the portfolio “{n}”, and can be changed or deleted there.',
  'Открыть «{n}»': 'Open “{n}”',
  'Операция пришла из блокчейна и не меняется вручную.':
    'The operation came from the blockchain and can’t be changed manually.',
  'Операция пришла со счёта и не меняется вручную.':
    'The operation came from the account and can’t be changed manually.',
  'Перенос между категориями сделан вами: стоимость портфеля и доходность он не меняет.':
    'You made this move between categories: it changes neither the portfolio’s value nor its return.',
  'Earn и стейкинг · {ex}': 'Earn and staking · {ex}',
  'Вывод вы подтвердите в системном окне. Монеты возвращаются на спотовый счёт биржи — не на внешний кошелёк. Досрочный вывод из стейкинга может лишить начисленного дохода.':
    'You will confirm the redemption in a system window. The coins return to the exchange’s spot account, not to an outside wallet. Leaving staking early may forfeit the income earned.',
  'В Earn и стейкинге ничего нет': 'There is nothing in Earn or staking',
  'Вывод отправлен': 'Redemption sent',
  'Ключ хранится только на этом устройстве, в защищённом хранилище системы. Страница приложения, сервер и облачная копия его не получают.':
    'The key is kept only on this device, in the system’s secure storage. The app’s page, the server and the cloud copy never get it.',
  'Каждую заявку и каждый вывод из Earn или стейкинга вы подтверждаете в системном окне Android или Windows — там написано, что именно будет отправлено. Это окно не может нажать ни приложение, ни посторонний скрипт.':
    'You confirm every order and every redemption from Earn or staking in a system window of Android or Windows, which says exactly what will be sent. Neither the app nor any script can press that window’s buttons.',
  'Вывод средств с биржи невозможен: таких запросов приложение не отправляет, а ключ с правом вывода не принимается.':
    'Withdrawing funds from the exchange is impossible: the app sends no such requests, and accepts no key that can withdraw.',
  'Разрешение действует только для этого ключа и только на этом устройстве. Запретить торговлю можно в любой момент.':
    'The permission holds only for this key and only on this device. You can turn trading off at any time.',
  'Создайте на бирже отдельный ключ с правами «Чтение» и «Торговля» — без вывода. Если биржа позволяет, привяжите его к своему IP-адресу.':
    'Create a separate key on the exchange with the “Read” and “Trade” permissions, without withdrawals. If the exchange allows it, bind the key to your IP address.',
  'Держите на счёте только то, чем готовы торговать, и не давайте никому доступ к устройству без блокировки экрана.':
    'Keep in the account only what you are ready to trade with, and never leave the device to others without a screen lock.',
  'Рыночная заявка исполняется по текущей цене — возможно проскальзывание. Приложение не даёт инвестиционных рекомендаций: решение и ответственность за сделку — ваши.':
    'A market order fills at the current price, and slippage is possible. The app gives no investment advice: the decision and the responsibility for a trade are yours.',
  'Что защищает счёт': 'What protects the account',
  'Что сделать вам': 'What you should do',
  'Проверяем права ключа…': 'Checking the key’s permissions…',
  'Не подтверждено — торговля не разрешена': 'Not confirmed — trading is not allowed',
  'Торговля разрешена для этого ключа на этом устройстве': 'Trading is allowed for this key on this device',
  'Торговля по API': 'API trading',
  'Приложение сможет отправлять с ключом {h} ({ex}) заявки спотового рынка, отменять их и выводить монеты из Earn и стейкинга.':
    'With the key {h} ({ex}) the app will be able to send spot orders, cancel them, and redeem coins from Earn and staking.',
  'Разрешить торговлю': 'Allow trading',
  'Я понимаю риски и подтверждаю, что ключ не имеет права вывода':
    'I understand the risks and confirm that the key can’t withdraw',
  'На счёте: {a} {c} · {b} {q}': 'In the account: {a} {c} · {b} {q}',
  'цена ≈ {p} $': 'price ≈ ${p}',
  Лимитная: 'Limit',
  'За что': 'Against',
  'Сумма, {q}': 'Amount, {q}',
  'Количество, {c}': 'Quantity, {c}',
  'Цена, {q}': 'Price, {q}',
  'Торговля · {ex}': 'Trading · {ex}',
  'Отправить заявку…': 'Send the order…',
  'Заявку вы подтвердите в системном окне — без него ничего не отправится. Рыночная заявка исполняется по текущей цене, возможно проскальзывание.':
    'You will confirm the order in a system window; nothing is sent without that. A market order fills at the current price, and slippage is possible.',
  'Открытые заявки': 'Open orders',
  'Нет открытых заявок': 'No open orders',
  'Заявка отправлена': 'Order sent',
  'Заявка отменена': 'Order canceled',
  'Введите тикер монеты, например BTC': 'Enter a coin’s ticker, such as BTC',
  'Монета и валюта сделки совпадают': 'The coin and the trade’s currency are the same',
  'Какое это число: {a} или {b}?': 'Which number is it: {a} or {b}?',
  'Введите количество': 'Enter the quantity',
  'Введите цену': 'Enter the price',
  '{a} · №{n}': '{a} · #{n}',
  'Не подтверждено — ничего не отправлено': 'Not confirmed — nothing was sent',
  'Биржа не приняла запрос': 'The exchange didn’t accept the request',
};
