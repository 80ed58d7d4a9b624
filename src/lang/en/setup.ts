/** The setup at the first start, and the tour of the app. */
export default {
  'Начальный остаток': 'Opening balance',
  'Категории, план и активы можно добавить позже: «Портфель» и «Операции».':
    'You can add categories, the plan and assets later, in “Portfolio” and “Operations”.',
  'Пропустить настройку?': 'Skip the setup?',
  Пропустить: 'Skip',
  'Дневник инвестора: портфель по категориям, план распределения, сделки, аналитика и котировки в реальном времени.':
    'An investor’s diary: a portfolio by category, an allocation plan, trades, analytics and live quotes.',
  'Дайте название каждой категории': 'Give every category a name',
  'Пока пусто': 'Nothing yet',
  'Деньги для покупок в «{c}»': 'Cash for purchases in “{c}”',
  'Что у вас уже есть': 'What you already hold',
  'Добавьте активы с количеством и ценой покупки — с ними посчитается доход. Поиск по биржам и TradingView: крипта, акции, фонды, металлы. Можно пропустить и добавить потом.':
    'Add assets with their quantity and purchase price, so that the profit can be calculated. Search the exchanges and TradingView: crypto, stocks, funds, metals. You can skip this and add them later.',
  'Внесётся как пополнение — это не доход. Покупки потом можно оплачивать из фонда.':
    'It is entered as a deposit, not as profit. Later you can pay for purchases from the fund.',
  'для покупок': 'for purchases',
  'Разделите портфель на части — так проще держать план. Начните с шаблона или создайте свои. Валютный фонд — деньги для покупок, он есть всегда.':
    'Divide the portfolio into parts: it makes a plan easier to keep. Start from a template or make your own. The currency fund holds the money for purchases and is always there.',
  'Добавить категорию': 'Add a category',
  'Все активы — одним списком, без плана распределения. Включить категории можно в любой момент: «Настройки» → «Портфель».':
    'All assets in one list, without an allocation plan. You can turn categories on at any time: “Settings” → “Portfolio”.',
  'Категории портфеля': 'Portfolio categories',
  'С категориями и планом': 'With categories and a plan',
  'Части портфеля, доли по плану, вкладка «Портфель»': 'Parts of the portfolio, planned shares, the “Portfolio” tab',
  'Просто список активов': 'Just a list of assets',
  'Без категорий: вкладка «Портфель» будет скрыта': 'No categories: the “Portfolio” tab is hidden',
  'Активы уже разложены по категориям — правьте список ниже': 'Assets are already in categories — edit the list below',
  'В категории есть активы': 'The category holds assets',
  'Активов: {a}': 'Assets: {a}',
  'Категорий: {c} · с планом: {p} · активов: {a}': 'Categories: {c} · with a plan: {p} · assets: {a}',
  'Всё готово': 'All set',
  'Новые покупки, продажи и пополнения — во вкладке «Операции» или по нажатию на актив.':
    'New purchases, sales and deposits are in the “Operations” tab, or a tap on an asset away.',
  'Категории, их состав и план — во вкладке «Портфель» (карандаш у категории, «Изменить план»).':
    'Categories, their contents and the plan are in the “Portfolio” tab (the pencil by a category, “Edit plan”).',
  'Категории и вкладку «Портфель» можно включить в Настройках.':
    'You can turn on categories and the “Portfolio” tab in Settings.',
  'Оповещения о ценах и резких движениях — в меню: «Уведомления».':
    'Alerts on prices and sharp moves are in the menu, under “Notifications”.',
  'Тема, язык и валюта — в Настройках. Резервная копия — в меню, «Экспорт и импорт»: сохраните её, чтобы не потерять данные.':
    'Theme, language and currency are in Settings. The backup is in the menu, under “Export and import”: save one to keep your data safe.',
  'Открыть портфель': 'Open the portfolio',
  'Данные хранятся в аккаунте зашифрованными и возвращаются на любом устройстве.':
    'Your data is kept encrypted in the account and comes back on any device.',
  'Быстрый вход: {l}.': 'Quick sign-in: {l}.',
  'Сервер Jovimar сейчас не отвечает — войти или создать аккаунт не получится. Дневник работает и без него.':
    'The Jovimar server isn’t answering, so you can’t sign in or create an account now. The diary works without it.',
  'Начать без аккаунта': 'Start without an account',
  'С чего начнём': 'How to start',
  'Импорт данных': 'Import data',
  'Резервная копия Jovimar — дневник откроется с вашими данными.': 'A Jovimar backup — the diary opens with your data.',
  'Выберите, откуда взять данные. После импорта дневник откроется сразу — с портфелем, операциями и историей.':
    'Choose where to take the data from. After the import the diary opens at once, with its portfolio, operations and history.',
  'Резервная копия Jovimar': 'Jovimar backup',
  'Файл, сохранённый в «Экспорт и импорт» на телефоне или компьютере.':
    'A file saved in “Export and import” on a phone or a computer.',
  'Начать с нуля': 'Start from scratch',
  'Есть резервная копия': 'I have a backup',
  'План распределения': 'Allocation plan',
  'Какую долю портфеля держать в каждой категории. Приложение покажет отклонение и подскажет, что докупить. План можно оставить пустым и задать позже.':
    'How much of the portfolio to keep in each category. The app shows the deviation and suggests what to buy. You can leave the plan empty and set it later.',
  Итого: 'Total',
  'Остаток — в фонд': 'The rest to the fund',
  'Без плана': 'No plan',
  'Доли без фонда уже больше 100%': 'The shares without the fund already exceed 100%',
  Крипто: 'Crypto',
  'Биткоин, альткоины и запас для покупок': 'Bitcoin, altcoins and a reserve for purchases',
  Альткоины: 'Altcoins',
  Сбалансированный: 'Balanced',
  'Акции, облигации, крипта, золото': 'Stocks, bonds, crypto, gold',
  Акции: 'Stocks',
  Облигации: 'Bonds',
  Золото: 'Gold',
  'Акции и облигации': 'Stocks and bonds',
  'Классика фондового рынка': 'The stock market classic',
  'Только валютный фонд — остальное добавите сами': 'Only the currency fund — you add the rest',
  'Сумма долей должна быть 100% (сейчас {p}%)': 'The shares must add up to 100% (now {p}%)',
  'Укажите сумму числом': 'Enter the amount as a number',
  'С чего начать': 'Where to begin',
  'Настройте категории или сразу добавьте актив. Можно восстановить резервную копию.':
    'Set up categories or add an asset right away. You can also restore a backup.',
  'Ваш портфель': 'Your portfolio',
  'Общая стоимость и изменение за день по живым котировкам. Нажмите на сумму — сменится валюта (их выбирают в «Настройки» → «Валюта и курс»). Проценты в каждой валюте свои: по курсу каждого дня.':
    'The total value and the day’s change at live quotes. Tap the amount to switch the currency (choose them in “Settings” → “Currency and rate”). Each currency has its own percentages, at each day’s rate.',
  'Доходность за выбранный период — в той же валюте, что и сумма. Пополнения и выводы её не искажают.':
    'The return for the chosen period, in the same currency as the total. Deposits and withdrawals don’t distort it.',
  'Карточка на выбор': 'A card of your choice',
  'Здесь валютный фонд — деньги для покупок. Значок справа меняет его на любую категорию.':
    'This is the currency fund, the money for purchases. The icon on the right swaps it for any category.',
  'Свечи от 1 минуты до дня. Двигайте график пальцем, зажмите двумя пальцами — увидите изменение за отрезок.':
    'Candles from 1 minute to a day. Drag the chart with a finger, or hold two fingers on it to see the change over a stretch.',
  'Свечи от 1 минуты до дня. Двигайте график мышью, а с клавишей Shift увидите изменение за отрезок.':
    'Candles from 1 minute to a day. Drag the chart with the mouse, or hold Shift while dragging to see the change over a stretch.',
  'Сортировка — как во вкладке «Активы». Нажмите на актив: покупка, продажа, стейкинг и график.':
    'Sorted as in the “Assets” tab. Tap an asset to buy, sell, stake or see its chart.',
  'Покупки, продажи, пополнения и выводы — все в одной сетке. Удерживайте плитку и перетащите её, чтобы поменять порядок. Карточку сделки можно сохранить картинкой.':
    'Purchases, sales, deposits and withdrawals, all in one grid. Hold a tile and drag it to change the order. A trade card can be saved as a picture.',
  'Категории, план распределения и отклонения: что докупить, что сократить.':
    'Categories, the allocation plan and deviations: what to buy, what to sell.',
  'Доходность по дням и месяцам, сравнение с биткоином. У каждого графика свой период и таймфрейм, валюта меняется нажатием на сумму над графиком, воронка — фильтр. У карточек есть «?» с пояснением.':
    'Returns by day and month, compared with Bitcoin. Each chart has its own period and timeframe; tap the amount above it to switch the currency, or the funnel to filter. Cards have a “?” that explains them.',
  'Новости рынка, сообщество и идеи. Отвечайте на комментарии — ответ покажет, кому он. Нажмите на автора: откроется профиль с рейтингом, статьями и идеями.':
    'Market news, the community and ideas. Reply to comments — a reply shows whom it is for. Tap an author to open a profile with a rating, articles and ideas.',
  'Можно вести несколько портфелей: у каждого свои активы и операции. Здесь же — переключение и новый портфель.':
    'You can keep several portfolios, each with its own assets and operations. Switch between them or add one here.',
  'Цели по цене и резкие движения. Включите «Резкие движения моих активов» — придёт уведомление, если ваш актив сильно изменится за час или за сутки.':
    'Price targets and sharp moves. Turn on “Sharp moves of my assets” to be notified when an asset of yours moves a lot within an hour or a day.',
  'Здесь видно, вышла ли новая версия, и её можно установить прямо из приложения. После обновления покажем, что нового.':
    'See here whether a new version is out, and install it right from the app. After an update we show what’s new.',
  'Здесь аккаунт, облачная копия данных и ваш профиль в «Ruzer»: имя, фото, рассказ о себе. Изменить профиль можно только здесь.':
    'Your account, the cloud copy of your data and your profile in Voice are here: name, photo, bio. The profile can be changed only here.',
  'Меню открывается нажатием на значок приложения. Обучение можно пройти снова: «Настройки» → «Портфель» → «Краткое обучение».':
    'Tap the app’s icon to open the menu. You can take the tour again: “Settings” → “Portfolio” → “Quick tour”.',
  '{a} из {b}': '{a} of {b}',
};
