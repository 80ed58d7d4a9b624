/**
 * Maps Russian interface text to its English wording, with the Russian string itself as the key,
 * so changing even one letter or full stop of a key makes it a different entry. Case counts too:
 * «Удалить аккаунт» is a label and «удалить аккаунт» a set of search words, each with its own
 * translation. Names in braces are the same in key and value, though their place may move, as when
 * «доступна {v}» becomes “{v} available”. Values are plain strings, so the dollar sign in “BTC
 * ${p}” is literal text before the placeholder {p}. Some counts follow a colon, as in “reviews:
 * {n}”, which reads correctly for 1 as well as 200.
 */
export default {
  // The home page
  'Копия изменилась на другом устройстве': 'The copy changed on another device',
  'Не сохраняется: выберите, какие данные оставить': 'Not being saved: choose which data to keep',
  'Вход в аккаунт на этом устройстве завершён': 'This device was signed out of the account',
  'Дневник больше не сохраняется в аккаунт. Войдите снова — записи объединятся.':
    'The diary is no longer saved to the account. Sign in again, and the entries of both will be merged.',
  'Браузер может удалить дневник, если не открывать его неделю':
    'Your browser may delete the diary if you don’t open it for a week',
  'Не сохранилось: {e}': 'Not saved: {e}',
  'Без имени': 'No name',
  'Реакции, посты и ответы в «Ruzer», синхронизация между устройствами':
    'Reactions, posts and replies in Voice, sync between devices',
  Профиль: 'Profile',
  Войти: 'Sign in',
  'Новая версия': 'New version',
  'Ничего не нашлось': 'Nothing found',
  'Поиск в настройках': 'Search settings',

  // The results of the search, and further words by which they are found
  Синхронизация: 'Sync',
  'синхронизация копия облако резервная': 'sync copy cloud backup',
  'Почта для входа — сменить': 'Sign-in email — change',
  'почта email адрес': 'mail email address',
  'Сменить пароль': 'Change password',
  пароль: 'password',
  'Выйти на всех устройствах': 'Sign out on all devices',
  'фото аватар имя ник': 'photo picture avatar name',
  'выйти выход': 'sign out log out',
  'выйти устройства сессии': 'sign out log out devices sessions',
  'Удалить аккаунт': 'Delete account',
  'удалить аккаунт': 'delete account',
  Тема: 'Theme',
  'тёмная светлая системная ночь день': 'dark light system night day',
  'осень петербург футбол стандартная уолл-стрит газета анимация настроение':
    'autumn petersburg football standard wall street newspaper animation mood',
  Язык: 'Language',
  'русский english 中文 language': 'russian english chinese language',
  'Часовой пояс': 'Time zone',
  'время utc gmt москва зона time zone': 'time utc gmt moscow zone',
  'Масштаб интерфейса': 'Interface scale',
  'размер шрифт крупнее мельче': 'size font larger smaller zoom',
  'Валюты отображения': 'Display currencies',
  'доллар рубль биткоин тенге евро гривна usd rub btc usdt usdc валюта страна':
    'dollar ruble bitcoin tenge euro hryvnia usd rub btc usdt usdc currency country',
  'Курс валюты': 'Exchange rate',
  'курс доллара bestchange цб рф нацбанк свой курс обменник банк':
    'dollar rate bestchange central bank national bank own custom rate exchanger',
  'Частота обновления': 'Refresh rate',
  'секунды котировки цены': 'seconds quotes prices',
  'Не гасить экран': 'Keep the screen on',
  'экран подставка': 'screen stand awake',
  'Маршрут котировок': 'Quote route',
  'сервер напрямую авто vpn': 'server direct auto vpn',
  'Проверить соединение': 'Check the connection',
  'связь интернет': 'connection internet',
  'Кэш свечей': 'Candle cache',
  'графики часовые': 'charts hourly',
  'Архив свечей активов': 'Asset candle archive',
  'история графики очистить': 'history charts clear',
  'Название открытого портфеля': 'Name of the open portfolio',
  'имя портфель': 'name portfolio rename',
  'Категории и план структуры': 'Categories and plan',
  'категории план доли вкладка портфель': 'categories plan shares tab portfolio',
  'Активы и символы': 'Assets and symbols',
  'тикер архив символ': 'ticker archive symbol',
  'Краткое обучение': 'Quick tour',
  'подсказки обучение': 'tips tour tutorial',
  'Закрывать в трей': 'Close to tray',
  'трей windows': 'tray windows',
  'Запускать вместе с Windows': 'Start with Windows',
  'автозапуск windows': 'autostart startup windows',
  'Проверить обновления': 'Check for updates',
  'обновление версия скачать apk новая': 'update version download apk new',
  'Что нового': 'What’s new',
  'изменения новое версия обновление история': 'changes new version update history',
  'Написать в поддержку': 'Contact support',
  'ошибка вопрос идея помощь': 'error bug question idea help',
  Версия: 'Version',
  'о программе версия': 'about version',
  'Удалить все данные': 'Delete all data',
  'сброс очистить удалить': 'reset clear delete erase',
  'Код для входа': 'PIN',
  'пин pin пароль блокировка код вход': 'pin password lock passcode sign in',
  'Вход по отпечатку': 'Fingerprint unlock',
  'отпечаток палец биометрия сканер': 'fingerprint finger biometrics scanner',
  Блокировать: 'Lock',
  'время блокировка фон': 'time lock background',
  Аутентификатор: 'Authenticator',
  'двухфакторная 2fa google authenticator яндекс ключ totp защита аккаунта':
    'two-factor 2fa google authenticator yandex key totp account protection',
  'телеграм телеграмм бот коды входа уведомления привязать отвязать':
    'telegram bot sign-in codes notifications link unlink',
  'Официальные каналы': 'Official channels',
  'канал бот поддержка почта email мошенники обман telegram телеграм официальный':
    'channel bot support mail email scammers fraud telegram official',
  'Активные сеансы': 'Active sessions',
  'сеансы сессии устройства вход завершить выйти чужой': 'sessions devices sign-in end sign out stranger',
  'Сквозное шифрование копии': 'End-to-end encryption of the copy',
  'шифрование e2e сквозное ключ копия сервер приватность': 'encryption e2e end-to-end key copy server privacy',

  // The groups' summaries
  Авто: 'Auto',
  'через сервер': 'via server',
  напрямую: 'direct',
  'Синхронизировано {t}': 'Synced {t}',
  'Синхронизация включена': 'Sync is on',
  Светлая: 'Light',
  Системная: 'System',
  Тёмная: 'Dark',
  'без категорий': 'no categories',
  'Код включён': 'PIN on',
  'Код не задан': 'No PIN',
  отпечаток: 'fingerprint',
  аутентификатор: 'authenticator',
  'Версия {v}': 'Version {v}',
  'доступна {v}': '{v} available',
  поддержка: 'support',
  'каждые {n} сек': 'every {n} s',

  // Currencies and rates
  'Курс: {v}': 'Rate: {v}',
  'Курс BestChange: {v}': 'BestChange rate: {v}',
  'BestChange не ответил серверу: {e}': 'BestChange didn’t answer the server: {e}',
  'Курс запрашивается — он появится в течение пары минут':
    'The rate has been requested — it will appear in a couple of minutes',
  Банки: 'Banks',
  Карты: 'Cards',
  'Электронные деньги': 'E-money',
  Переводы: 'Transfers',
  'Поиск банка': 'Search banks',
  'Список банков и платёжных систем — с сайта BestChange. Курс приходит через сервер приложения.':
    'The list of banks and payment systems comes from BestChange. The rate comes through the app server.',
  'Банк для {c}': 'Bank for {c}',
  'Для этой валюты на BestChange нет банков': 'BestChange has no banks for this currency',
  'Не загружен: {e}': 'Not loaded: {e}',
  'Базовая валюта: цены бирж — в USDT, 1 USDT = 1 $': 'Base currency: exchange prices are in USDT, 1 USDT = $1',
  'Как доллары: цены бирж — в USDT': 'Same as dollars: exchange prices are in USDT',
  'По цене USDC на биржах': 'At the price of USDC on exchanges',
  'По цене биткоина': 'At the price of bitcoin',
  Основная: 'Main',
  Показать: 'Show',
  Убрать: 'Remove',
  'Портфель показан в этой валюте': 'The portfolio is shown in this currency',
  'Нажатие на сумму на «Обзоре», в «Активах» и «Аналитике» переключает эти валюты по очереди.':
    'Tapping a total in Overview, Assets or Analytics steps through these currencies.',
  'Добавить валюту': 'Add currency',
  'Добавлено: {c}': 'Added: {c}',
  'Страна или валюта': 'Country or currency',
  'Доллар и криптовалюта': 'Dollar and crypto',
  'Валюты стран': 'National currencies',
  // Not a mistake: this full stop ends a sentence and not an abbreviation.
  'Несколько валют.': 'Several currencies.',
  'Портфель можно смотреть в долларах, USDT, USDC, биткоине и валютах стран. Нажатие на сумму переключает выбранные валюты по очереди.':
    'You can see the portfolio in dollars, USDT, USDC, bitcoin and national currencies. Tapping a total steps through the ones you chose.',
  'День и доходность.': 'Day and return.',
  'У каждой валюты своё изменение за день и своя доходность: они считаются по курсу каждого дня, а не повторяют долларовый процент.':
    'Each currency has its own daily change and its own return: they follow each day’s rate rather than repeat the dollar percentage.',
  'История.': 'History.',
  'История курса новой валюты загружается сама (из того же источника, что и курс на сегодня) и записывается в дневник.':
    'A new currency’s rate history loads automatically (from the same source as today’s rate) and is written into the diary.',
  'Зачем.': 'Why.',
  'Цены бирж — в USDT, поэтому портфель в валюте страны считается по выбранному курсу доллара. Курс каждого закрытого дня записывается в дневник, и история остаётся такой, какой была.':
    'Exchange prices are in USDT, so a portfolio in a national currency is calculated at the dollar rate you choose. Each closed day’s rate is written into the diary, so the history stays as it was.',
  'Центральный банк.': 'Central bank.',
  'Официальный курс банка страны на сегодня. Если банк не отвечает или не сообщает курсы прошлых дней, курс берётся у Yahoo Finance.':
    'Today’s official rate of the country’s bank. If the bank doesn’t answer or doesn’t tell the rates of past days, the rate comes from Yahoo Finance.',
  'Лучший курс USDT (Tether BEP20) для выбранного банка среди обменников с большим числом отзывов. Доступен всем; портфель считается по курсу продажи USDT.':
    'The best USDT (Tether BEP20) rate for the chosen bank among exchangers with many reviews. Open to everyone; the portfolio is calculated at the rate for selling USDT.',
  'Свой.': 'Custom.',
  'Любой курс, который вы введёте сами.': 'Any rate that you enter yourself.',
  'Курс BestChange': 'BestChange rate',
  'Откуда курс.': 'Where it comes from.',
  'Сервер приложения спрашивает BestChange только о банках, которые выбрали пользователи, и обновляет курс каждые 15 минут. Он хранит лишь текущий курс, а курс каждого закрытого дня записывается в ваш дневник.':
    'The app server asks BestChange only about the banks that users have chosen and renews the rate every 15 minutes. It keeps only the current rate; each closed day’s rate goes into your diary.',
  'Первый раз.': 'The first time.',
  'Банк, выбранный впервые, запрашивается сразу, и курс приходит в течение пары минут. До тех пор в строке стоит «Курс запрашивается…».':
    'A bank chosen for the first time is requested at once, and its rate arrives in a couple of minutes. Until then the line reads “Requesting the rate…”.',
  'Какой курс.': 'Which rate.',
  'Лучшие покупка и продажа USDT (Tether BEP20) среди обменников от 5000 положительных отзывов; если таких нет — от 1000, затем от 200. Портфель считается по курсу продажи.':
    'The best offers to buy and sell USDT (Tether BEP20) among exchangers with 5,000 positive reviews or more; failing that 1,000, then 200. The portfolio is calculated at the selling rate.',
  'Обновить.': 'Refresh.',
  'Кнопка спрашивает сервер прямо сейчас. Если BestChange не ответил серверу, причина видна под курсом.':
    'The button asks the server right now. If BestChange didn’t answer the server, the reason is shown under the rate.',
  'Курс сохранён': 'Rate saved',
  'не загружен': 'not loaded',
  '{v} на {d}': '{v} on {d}',
  'банк не ответил — курс {s}': 'the bank didn’t answer — rate from {s}',
  '{n} отзывов': 'reviews: {n}',
  'Самый выгодный курс среди обменников от {n} отзывов · {t}':
    'Best rate among exchangers with {n} reviews or more · {t}',
  'Курс запрашивается…': 'Requesting the rate…',
  'Пока свежего курса обменников нет, портфель считается по курсу: {s}.':
    'Until the exchangers give a fresh rate, the portfolio is calculated at this one: {s}.',
  'Пока свежего курса обменников нет, последний меняется вместе с рынком.':
    'Until the exchangers give a fresh rate, their last one moves with the market.',
  'Jovimar не несёт ответственности за сторонние обменники. По всем претензиям к совершённым P2P-операциям обращайтесь к администрации BestChange.':
    'Jovimar is not responsible for third-party exchangers. Address any claims about completed P2P transactions to the BestChange administration.',
  'Покупка USDT ({b} → Tether BEP20)': 'Buying USDT ({b} → Tether BEP20)',
  'Продажа USDT (Tether BEP20 → {b})': 'Selling USDT (Tether BEP20 → {b})',
  'Купить USDT на BestChange': 'Buy USDT on BestChange',
  'Продать USDT на BestChange': 'Sell USDT on BestChange',
  'Для этой валюты на BestChange нет банков — портфель считается по курсу: {s}.':
    'BestChange has no banks for this currency — the portfolio is calculated at this rate: {s}.',
  'не выбран': 'not chosen',
  Выбрать: 'Choose',
  Банк: 'Bank',
  'Ваш курс доллара, {s}': 'Your dollar rate, {s}',
  'Как столбец «Доллар · Продажа» в вашем Excel': 'Like the «Доллар · Продажа» column in your Excel',
  Свой: 'Custom',
  'Свой курс': 'Custom rate',

  // The owner's notices
  'Серверы отключены для пользователей': 'The servers are off for users',
  'Вы администратор — у вас всё работает.': 'You are an administrator — everything works for you.',
  'Аккаунт, «Ruzer» и копия данных временно недоступны. Дневник работает.':
    'The account, Voice and the copy of your data are temporarily unavailable. The diary works.',
  'Технические работы на сервере': 'Server maintenance',
  'Выбрать тему': 'Choose a theme',
  'До {d}': 'Until {d}',
  'Ориентировочно до {t}': 'Expected until {t}',
  'Команда Jovimar': 'The Jovimar team',
  Объявление: 'Announcement',
  'Дневник работает: портфель, активы и операции хранятся на устройстве, котировки приходят прямо с бирж. Аккаунт, «Ruzer» и копия данных вернутся, когда работы закончатся.':
    'The diary works: your portfolio, assets and operations are kept on your device, and quotes come straight from the exchanges. The account, Voice and the copy of your data will be back when the work is over.',
  'Так это видят пользователи. Вы администратор: у вас аккаунт, «Ruzer» и копия данных работают.':
    'This is what users see. You are an administrator: the account, Voice and the copy of your data work for you.',
  'Сервер Jovimar временно недоступен. Попробуйте позже.':
    'The Jovimar server is temporarily unavailable. Try again later.',
  'Технические работы': 'Maintenance',

  // A new sign-in
  Браузер: 'Browser',
  'по паролю': 'with a password',
  'по паролю и коду из письма': 'with a password and an email code',
  'после сброса пароля': 'after a password reset',
  'при регистрации': 'at sign-up',
  'Неизвестное приложение': 'Unknown app',
  'через {p}': 'via {p}',
  'Новый вход в аккаунт — это вы?': 'New sign-in to your account — was it you?',
  'Это я': 'It was me',
  'Завершить сеанс': 'End session',
  'Устройство выйдет из аккаунта; чтобы войти снова, ему понадобится код из письма. Если это были не вы, смените пароль.':
    'The device will be signed out and will need an email code to sign in again. If it wasn’t you, change your password.',
  'Завершить сеанс?': 'End the session?',
  Завершить: 'End',
  'Сеанс завершён': 'Session ended',

  // About the app
  'Обновить до {v}': 'Update to {v}',
  'Новая версия на сервере': 'A new version is on the server',
  'Новая версия скачивается прямо в приложении': 'A new version downloads right in the app',
  'Ошибка, вопрос или идея': 'A bug, a question or an idea',
  'ждут отправки: {n}': 'waiting to be sent: {n}',
  'Сообщения уходят на сервер приложения. Если нет связи, они подождут на устройстве и уйдут сами.':
    'Messages go to the app server. Without a connection they wait on the device and are sent automatically.',
  'Сообщения, написанные сейчас, сохранятся на устройстве и уйдут автоматически, когда появится связь с сервером.':
    'Messages written now are kept on the device and are sent automatically once the server can be reached.',
  Сброс: 'Reset',
  'Сначала сохраните резервную копию: меню → «Экспорт и импорт».': 'Save a backup first: menu → “Export and import”.',
  'Изменения в версии {v} и раньше': 'Changes in version {v} and earlier',

  // Candles on the device
  'Загрузка истории: {p}%': 'Loading history: {p}%',
  '1м за 7 дней, 1ч за год, 1Д за 5 лет — загружается при запуске':
    '1m for 7 days, 1h for a year, 1D for 5 years — loaded at startup',
  '{a} инстр. · {n} свечей · ~{mb} МБ · {t}': 'Instruments: {a} · candles: {n} · ~{mb} MB · {t}',
  'ошибки: {e}': 'errors: {e}',
  'Очистить архив': 'Clear the archive',
  'Свечи на устройстве': 'Candles on this device',
  'Часовые котировки для графиков хранятся на устройстве': 'Hourly quotes for charts are kept on the device',
  'Архив обновлён не полностью — ошибки: {e}': 'The archive wasn’t fully updated — errors: {e}',
  'Архив обновлён': 'Archive updated',
  'Обновляю архив свечей…': 'Updating the candle archive…',
  'Архив очищен — загружаю заново': 'Archive cleared — loading it again',

  // Look
  'В «Уолл-стрит 1930» тёмная тема — ночной выпуск газеты: та же вёрстка светлой краской на тёмной бумаге.':
    'In “Wall Street 1930” the dark theme is the paper’s night edition: the same layout in light ink on dark paper.',
  'Время на графиках, в лентах и сделках. Дни дневника закрываются по часам устройства.':
    'Times on charts, in feeds and in trades. Days of the diary close by the device’s clock.',
  'Часовой пояс: {z}': 'Time zone: {z}',
  'Как на устройстве': 'Same as the device',

  // Portfolio
  'Сумма нескольких портфелей — только просмотр': 'The sum of several portfolios — view only',
  'Баланс из блокчейна, без ключей': 'Balance from the blockchain, no keys',
  'Счёт заполняет портфель сам, только чтение': 'The account fills the portfolio automatically, read-only',
  'Открытый портфель': 'Open portfolio',
  'По текущим котировкам': 'At current quotes',
  'Обычный, через API биржи, по адресу кошелька или общий — из нескольких. ✎ — переименовать или удалить; переключаться можно и в меню.':
    'Regular, via an exchange’s API, by wallet address, or combined from several. ✎ renames or deletes; you can also switch in the menu.',
  'Категории и вкладка «Портфель»': 'Categories and the “Portfolio” tab',
  'Выключено — активы одним списком, вкладка «Портфель» скрыта':
    'When off, assets form one list and the “Portfolio” tab is hidden',
  '{n} категорий · доли по плану': 'Categories: {n} · planned shares',
  'Категория, тикер, архив': 'Category, ticker, archive',
  'Показать подсказки по вкладкам ещё раз': 'Show the tips on the tabs again',
  'Категории включены — вкладка «Портфель» вернулась': 'Categories are on — the “Portfolio” tab is back',
  'Категории выключены — вкладка «Портфель» скрыта': 'Categories are off — the “Portfolio” tab is hidden',

  // Quotes and connection
  'сейчас через сервер': 'via the server now',
  'сейчас напрямую': 'direct now',
  '{n} сек': '{n} s',
  'Пока приложение открыто, сегодняшний день пересчитывается по живым ценам':
    'While the app is open, today is recalculated at live prices',
  'Удобно, когда терминал открыт на подставке': 'Handy when the terminal is open on a stand',
  Проверить: 'Check',
  Сервер: 'Server',
  Напрямую: 'Direct',
  'Авто — через сервер приложения, при сбое напрямую к бирже':
    'Auto — through the app server, straight to the exchange if it fails',
  'Крестик прячет окно, приложение продолжает обновлять котировки и присылать оповещения. Выйти — правой кнопкой по значку в трее.':
    'The close button hides the window, and the app goes on updating quotes and sending alerts. To quit, right-click its icon in the tray.',
  'Esc закрывает окно или возвращает назад, F11 — во весь экран, Ctrl + / Ctrl − — масштаб.':
    'Esc closes a window or goes back, F11 is full screen, Ctrl + / Ctrl − zoom.',
  'Приложение стартует свёрнутым в трей': 'The app starts minimized to the tray',
  'Проверка…': 'Checking…',
  'Котировки доступны · {ms} мс · BTC {p} $': 'Quotes are available · {ms} ms · BTC ${p}',
  'Ошибка: {e}': 'Error: {e}',

  // Deleting all data
  'Все портфели ({n}), их история, операции и настройки будут удалены с этого устройства.':
    'All portfolios ({n}), their history, operations and settings will be deleted from this device.',
  'История, операции и настройки будут удалены с этого устройства.':
    'The history, operations and settings will be deleted from this device.',
  'Рекомендуем сначала сохранить резервную копию.': 'We recommend saving a backup first.',
  'Удалить все данные?': 'Delete all data?',
  'Не удалось удалить все данные': 'Couldn’t delete all data',
  'Данные удалены': 'Data deleted',

  // Release notes and updates
  'Показать подсказки': 'Show tips',
  'Что изменилось': 'What changed',
  'Что нового в {v}': 'What’s new in {v}',
  Подробнее: 'Learn more',
  'Доступна {v}': '{v} available',
  'Вышла Jovimar {v}': 'Jovimar {v} is out',
  'Нажмите, чтобы скачать и установить': 'Tap to download and install',
  'Меню → «Обновление»': 'Menu → “Update”',
  'Доступна версия {v} — меню → «Обновление»': 'Version {v} is available — menu → “Update”',
  'файл повреждён при загрузке — попробуйте ещё раз': 'the file was damaged in the download — try again',
  'это не файл Jovimar — установка отменена': 'this isn’t a Jovimar file — installation canceled',
  'на сервере версия старее установленной': 'the server’s version is older than the installed one',
  'Разрешите установку из Jovimar и вернитесь в приложение': 'Allow installs from Jovimar and return to the app',
  МБ: 'MB',
  'Установщик скачается прямо в программу и запустится сам: Jovimar закроется и обновится, данные сохранятся.':
    'The installer downloads right into the program and starts automatically: Jovimar will close and update, and your data will be kept.',
  'Скачается установщик. Запустите его — он обновит программу поверх этой версии, данные сохранятся.':
    'An installer will be downloaded. Run it — it updates the program over this version, and your data will be kept.',
  'Новая версия встанет поверх этой, данные сохранятся. Android попросит подтвердить установку; в первый раз — разрешить установку из Jovimar.':
    'The new version installs over this one, and your data will be kept. Android will ask you to confirm, and the first time to allow installs from Jovimar.',
  'Скачается приложение для Android. Дневник этого браузера останется в браузере: чтобы взять его с собой, войдите в аккаунт здесь и там или откройте в приложении резервную копию.':
    'This downloads the Android app. This browser’s diary stays in the browser: to take it along, sign in to your account in both, or open a backup in the app.',
  'Файл скачает браузер. Когда загрузка закончится, откройте его из уведомления — новая версия встанет поверх этой, данные сохранятся.':
    'The browser will download the file. When it’s done, open it from the notification — the new version installs over this one, and your data will be kept.',
  'Скачать через браузер': 'Download in the browser',
  Скачать: 'Download',
  Установить: 'Install',
  'Скачать и установить': 'Download and install',
  'Вышла {d}': 'Released {d}',
  'Не скачалось: {e}': 'Download failed: {e}',
  'Проверяю…': 'Checking…',
  'У вас последняя версия': 'You have the latest version',
  'Установлена версия {v}': 'Version {v} is installed',
  'Проверено {t}': 'Checked {t}',
};
