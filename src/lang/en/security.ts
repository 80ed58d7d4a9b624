export default {
  'Вместо кода — отпечаток пальца (или лицо, если телефон умеет)':
    'A fingerprint instead of the PIN (or your face, if the phone supports it)',
  'В телефоне не добавлен отпечаток: «Настройки» Android → «Безопасность»':
    'No fingerprint is set up on the phone: Android “Settings” → “Security”',
  'Нужен Android 10 или новее': 'Needs Android 10 or later',
  'В телефоне нет сканера отпечатков': 'The phone has no fingerprint sensor',
  Сразу: 'Immediately',
  'Через сколько времени в фоне приложение снова спросит код. При запуске код спрашивается всегда.':
    'How long the app may stay in the background before it asks for the PIN again. It always asks at startup.',
  'Код из {n} цифр спрашивается при запуске и после паузы':
    'The {n}-digit PIN is required at startup and after a pause',
  'Приложение откроется только после ввода кода из 4 или 6 цифр':
    'The app opens only after you enter a PIN of 4 or 6 digits',
  Сменить: 'Change',
  'Код хранится только на этом устройстве: в копию данных и в аккаунт он не попадает. Забыли код — его сбросит пароль аккаунта.':
    'The PIN is kept on this device only: it never goes into a copy of your data or the account. If you forget it, the account’s password resets it.',
  'Вход в приложение': 'App lock',
  'Отпечаток не подтверждён': 'Fingerprint not confirmed',
  'Сквозное шифрование включено: копию открывает только ваш пароль':
    'End-to-end encryption is on: only your password opens the copy',
  'Сквозное шифрование выключено': 'End-to-end encryption is off',
  'Сервер забудет запасной ключ к копии ваших данных. Открыть копию сможет только ваш пароль — на ваших устройствах. Ни сервер, ни его владелец, ни тот, кто получит его диск, её не прочитают.':
    'The server will forget the spare key to the copy of your data. Only your password will open the copy, on your own devices. Neither the server, nor its owner, nor anyone who gets its disk will be able to read it.',
  'Если забудете пароль, «Забыли пароль?» вернёт аккаунт, но не копию: она будет удалена, а новой копией станут данные на устройстве. Запомните пароль или сохраните его в менеджере паролей.':
    'If you forget the password, “Forgot your password?” brings back the account but not the copy: it is deleted, and the data on the device becomes the new copy. Memorize the password or keep it in a password manager.',
  'Сервер снова будет хранить запасной ключ к копии (зашифрованным): если вы забудете пароль, сброс по почте вернёт и аккаунт, и данные.':
    'The server will keep a spare key to the copy again (encrypted): if you forget the password, a reset by email brings back both the account and the data.',
  'Включить сквозное шифрование': 'Turn on end-to-end encryption',
  'Выключить сквозное шифрование': 'Turn off end-to-end encryption',
  'Пароль аккаунта': 'Account password',
  'Адрес скопирован': 'Address copied',
  'Канал в Telegram': 'Telegram channel',
  'новости, выпуски, техработы': 'news, releases, maintenance',
  'Бот поддержки': 'Support bot',
  'обращения и ответы команды': 'your requests and the team’s replies',
  'Почта проекта': 'Project email',
  'Команда Jovimar никогда не пишет первой в личные сообщения и не просит пароль, код входа, код из Telegram или почты, ключи API бирж, сид-фразу, а также перевести деньги или «подтвердить» кошелёк.':
    'The Jovimar team never messages you first and never asks for your password, a sign-in code, a code from Telegram or email, exchange API keys or a seed phrase, nor to send money or “verify” a wallet.',
  'Мы пишем только из официальных каналов ниже. Кто просит такое от нашего имени — мошенник: не отвечайте и сообщите в бот поддержки.':
    'We write only from the official channels below. Anyone asking for such things in our name is a scammer: don’t reply, and tell the support bot.',
  'Других каналов, ботов и адресов у Jovimar нет. Сверяйте имя целиком: мошенники заводят похожие — с лишней буквой, подчёркиванием или цифрой.':
    'Jovimar has no other channels, bots or addresses. Check the whole name: scammers use look-alikes with an extra letter, underscore or digit.',
  'Нужен сервер приложения — в этой сборке он не настроен.':
    'This needs the app server, which isn’t set up in this build.',
  'Войдите в аккаунт, чтобы защитить его кодом из приложения-аутентификатора.':
    'Sign in to protect your account with a code from an authenticator app.',
  'Войти в аккаунт': 'Sign in to your account',
  'Для входа в аккаунт нужен код из приложения-аутентификатора. Резервных кодов осталось: {n}.':
    'Signing in needs a code from your authenticator app. Recovery codes left: {n}.',
  'Вход в аккаунт и смена пароля будут требовать код из Google Authenticator, Яндекс Ключа или другого приложения — даже если кто-то узнает пароль.':
    'Signing in and resetting the password will need a code from Google Authenticator, Yandex Key or another app — even if someone learns your password.',
  'Отключить аутентификатор': 'Turn off the authenticator',
  'Подключить аутентификатор': 'Set up an authenticator',
  включён: 'on',
  'Сквозное шифрование копии появится, когда обновится сервер приложения.':
    'End-to-end encryption of the copy will come with an update of the app server.',
  'Копию данных в аккаунте открывает только ваш пароль: сервер не хранит ключ к ней и прочитать её не может. Забудете пароль — сброс по почте вернёт аккаунт, но не копию.':
    'Only your password opens the copy in the account: the server holds no key to it and can’t read it. If you forget the password, a reset by email brings back the account but not the copy.',
  'Сервер хранит запасной ключ к копии (тоже зашифрованным), чтобы «Забыли пароль?» вернул и данные. Включите — и ключ будет только у вас: копию не прочитает никто, даже владелец сервера.':
    'The server keeps a spare key to the copy (also encrypted), so that “Forgot your password?” brings back your data too. Turn this on and only you hold the key: nobody can read the copy, not even the server’s owner.',
  включено: 'on',
  'Копия всегда шифруется на устройстве (AES-256-GCM) — на сервер она уходит уже зашифрованной.':
    'The copy is always encrypted on the device (AES-256-GCM) before it goes to the server.',
  'Защита аккаунта': 'Account protection',
  'Копия данных': 'Copy of your data',
  '1 неделя': '1 week',
  онлайн: 'online',
  'был активен {t}': 'last active {t}',
  'это устройство': 'this device',
  'Вход: {t}': 'Signed in: {t}',
  'Завершить все другие сеансы': 'End all other sessions',
  'Других сеансов нет — аккаунт открыт только на этом устройстве.':
    'No other sessions — the account is open on this device only.',
  'Устройство, которое столько времени не открывало приложение, выйдет из аккаунта само. О каждом входе по паролю или через Google, Яндекс ID, {p} приходит письмо на почту аккаунта.':
    'A device that hasn’t opened the app for this long is signed out automatically. Every sign-in by password or with Google, Yandex ID or {p} is reported to the account’s email.',
  'Завершать сеансы, неактивные': 'End sessions inactive for',
  'Список сеансов появится, когда обновится сервер приложения':
    'The list of sessions will come with an update of the app server',
  'Все остальные устройства выйдут из аккаунта; чтобы войти снова, им понадобится код из письма. Это устройство останется в аккаунте.':
    'All other devices will be signed out; to sign in again they will need a code from an email. This device stays signed in.',
  'Завершить все другие сеансы?': 'End all other sessions?',
  'Завершено сеансов: {n}': 'Sessions ended: {n}',
  'Неактивные сеансы завершатся через: {t}': 'Inactive sessions will end after: {t}',
  'завершено сейчас: {n}': 'ended now: {n}',
  'Бот поддержки в Telegram сейчас недоступен.': 'The support bot in Telegram isn’t available right now.',
  'Привяжите Telegram — коды входа с нового устройства и уведомления о новых входах будут приходить в бот @{b}, а не только на почту. Код придёт, даже если письмо задержится.':
    'Link Telegram to get codes for new devices and notices of new sign-ins from the bot @{b} as well as by email. The code arrives even if the email is late.',
  'Вход через бота Telegram': 'Sign-in codes from the Telegram bot',
  'Привязать Telegram': 'Link Telegram',
  'Коды входа с нового устройства и уведомления о новых входах приходят в Telegram и на почту.':
    'Codes for new devices and notices of new sign-ins come to Telegram and by email.',
  'Бот @{b}': 'Bot @{b}',
  привязан: 'linked',
  'Открыть бота': 'Open the bot',
  Отвязать: 'Unlink',
  'Привязка Telegram появится, когда обновится сервер приложения':
    'Linking Telegram will come with an update of the app server',
  'Коды входа и уведомления о новых входах будут приходить только на почту. Привязать снова можно в любой момент.':
    'Sign-in codes and notices of new sign-ins will come by email only. You can link it again at any time.',
  'Отвязать Telegram?': 'Unlink Telegram?',
  'Telegram отвязан': 'Telegram unlinked',
  'Telegram привязан: коды входа придут и туда': 'Telegram linked: sign-in codes will come there too',
  'Откроется Telegram с ботом поддержки Jovimar.': 'Telegram opens with the Jovimar support bot.',
  'Нажмите «Запустить» (Start), затем ✅ «Привязать» — бот привяжет этот Telegram к аккаунту.':
    'Press Start, then ✅ “Link” — the bot links this Telegram to your account.',
  'Вернитесь сюда: привязка появится сама.': 'Come back here: the link will show up automatically.',
  'Жду подтверждения из Telegram…': 'Waiting for the confirmation from Telegram…',
  'Ссылка действует 10 минут и срабатывает один раз. Никому её не пересылайте.':
    'The link is valid for 10 minutes and works once. Don’t forward it to anyone.',
  'Открыть Telegram': 'Open Telegram',
  'Подтвердите паролем аккаунта, что это вы: в привязанный Telegram будут приходить коды входа.':
    'Confirm with the account’s password that it’s you: sign-in codes will be sent to the linked Telegram.',
  'Сохраните резервные коды — каждый срабатывает один раз, если телефона с аутентификатором не будет под рукой. Больше их не покажем.':
    'Save these recovery codes — each works once when the phone with the authenticator isn’t at hand. They won’t be shown again.',
  'Установите приложение-аутентификатор: Google Authenticator, Яндекс Ключ, Microsoft Authenticator или другое.':
    'Install an authenticator app: Google Authenticator, Yandex Key, Microsoft Authenticator or another.',
  'Добавьте аккаунт: отсканируйте QR-код с другого устройства, нажмите «Открыть в аутентификаторе» на этом устройстве или введите ключ вручную.':
    'Add the account: scan the QR code with another device, press “Open in the authenticator” on this device, or enter the key manually.',
  'Добавьте аккаунт: отсканируйте QR-код телефоном или введите ключ вручную.':
    'Add the account: scan the QR code with your phone or enter the key manually.',
  'Введите 6 цифр, которые покажет приложение.': 'Enter the 6 digits that the app shows.',
  Ключ: 'Key',
  'Открыть в аутентификаторе': 'Open in the authenticator',
  'Код из приложения': 'Code from the app',
  'Аутентификатор подключён': 'The authenticator is set up',
  'Скопировать коды': 'Copy the codes',
  Подключить: 'Connect',
  'Подтвердите паролем аккаунта, что это вы.': 'Confirm with the account’s password that it’s you.',
  'Введите 6 цифр из приложения': 'Enter the 6 digits from the app',
  'Ключ скопирован': 'Key copied',
  'Резервные коды скопированы — сохраните их в надёжном месте': 'Recovery codes copied — keep them somewhere safe',
  'Аутентификатор отключён': 'The authenticator is off',
  Отключить: 'Turn off',
  'Введите код из приложения-аутентификатора или резервный код.':
    'Enter a code from your authenticator app or a recovery code.',
};
