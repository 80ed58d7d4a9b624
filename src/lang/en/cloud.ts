/**
 * Pairs the Russian texts about the account's copies, signing in and out, the PIN, support
 * messages and donations with their English wording. The object holds data and no logic:
 * src/lang/en/index.ts imports it and registers it under 'en' together with the other areas. Each
 * key is the full Russian text, punctuation included, so a changed dash or ellipsis makes a
 * different key. The English values matter beyond display, since other languages are looked up by
 * them: rewording a value here means changing the matching key in those languages too.
 */
export default {
  '4 цифры': '4 digits',
  '6 цифр': '6 digits',
  'e-mail или Telegram': 'email or Telegram',
  'Адрес {c} скопирован — сверьте его в кошельке': '{c} address copied — check it in your wallet',
  'Адреса BNB и ETH совпадают: это один кошелёк в двух сетях. Отправляйте только эту монету в её сети.':
    'The BNB and ETH addresses are the same: one wallet on two networks. Send only that coin, on its own network.',
  'Аккаунт удаляется — войдите в «Аккаунте», чтобы восстановить его.':
    'The account is being deleted — sign in under “Account” to restore it.',
  'Бот поддержки @{b}: ответ придёт прямо в Telegram. Или напишите здесь — ответ придёт в приложение.':
    'Support bot @{b}: the reply comes straight to Telegram. Or write here, and it comes to the app.',
  'В аккаунте пока нет копий': 'The account has no copies yet',
  'Заменить пустым дневником?': 'Replace with an empty diary?',
  'В аккаунте дневник пуст. С этого устройства исчезнет всё: {v}.':
    'The diary in the account is empty. Everything on this device will be gone: {v}.',
  'На этом устройстве дневник пуст. Из аккаунта и со всех ваших устройств исчезнет всё: {v}.':
    'The diary on this device is empty. Everything in the account and on all your devices will be gone: {v}.',
  'В аккаунте': 'In the account',
  'В этой сборке приложения адресов для пожертвований нет.': 'This build of the app has no donation addresses.',
  'Ваш вопрос…': 'Your question…',
  'Введите код': 'Enter your PIN',
  'Введите пароль аккаунта {m} — код входа будет отключён, данные останутся.':
    'Enter the password of {m} — the PIN will be turned off and your data will stay.',
  'Введите текущий код': 'Enter your current PIN',
  'Ввести код': 'Enter PIN',
  'Версия, система, язык, число дней и операций. Суммы и состав портфеля не передаются.':
    'Version, system, language, number of days and operations. Amounts and holdings are not sent.',
  Вопрос: 'Question',
  'Восстановить из аккаунта': 'Restore from the account',
  'Все данные на этом устройстве будут заменены копией из аккаунта.':
    'All data on this device will be replaced with the account’s copy.',
  'Все портфели, операции и настройки автоматически синхронизируются между устройствами при подключении к интернету. При разных изменениях можно выбрать версию. В аккаунте хранятся три последние копии.':
    'All portfolios, operations and settings sync between your devices whenever they are online. If their changes differ, you can choose a version. The account keeps the last three copies.',
  'Вход в Jovimar': 'Unlock Jovimar',
  'Вход закончится везде, в том числе здесь. Данные на устройствах останутся.':
    'You will be signed out everywhere, including here. The data stays on your devices.',
  'Вы вышли из аккаунта': 'You have signed out',
  'Вы вышли на всех устройствах': 'You have signed out on all devices',
  'Вы вышли только здесь: сервер не ответил, на других устройствах вход остался':
    'Signed out here only: the server didn’t answer, so other devices are still signed in',
  'Выбрать, какие данные оставить': 'Choose which data to keep',
  'Выйти везде': 'Sign out everywhere',
  'Выйти из аккаунта?': 'Sign out?',
  'Выйти на всех устройствах?': 'Sign out on all devices?',
  Выйти: 'Sign out',
  'Данные аккаунта': 'Account data',
  'Данные восстановлены из аккаунта': 'Data restored from the account',
  'Данные на этом устройстве будут заменены выбранной копией.':
    'The data on this device will be replaced with the copy you choose.',
  'Данные на этом устройстве останутся, копия в аккаунте тоже. Войти снова можно по почте и паролю.':
    'The data stays on this device, and so does the account’s copy. You can sign in again with your email and password.',
  'Данные устройства сохранены в аккаунт': 'This device’s data is saved to the account',
  'Данные устройства': 'Device data',
  'Дневник пуст — сохранять нечего': 'The diary is empty — nothing to save',
  Другое: 'Other',
  'Если устройство потеряно или чужое': 'If a device is lost or isn’t yours',
  'Ждут отправки': 'Waiting to be sent',
  'Забыли код?': 'Forgot your PIN?',
  'Загружаю копию из аккаунта…': 'Loading the account’s copy…',
  'Загружаю список копий…': 'Loading the list of copies…',
  'Здесь сохранены версии перед заменой данных. Сохраните нужную в файл и восстановите через «Экспорт и импорт».':
    'These versions were kept before data was replaced. Save the one you need to a file and restore it under “Export and import”.',
  Идея: 'Idea',
  'Имя в «Ruzer» ещё не выбрано': 'No name chosen for Voice yet',
  'Использовать данные аккаунта': 'Use the account’s data',
  КБ: 'KB',
  'Как с вами связаться': 'How to reach you',
  'Какие данные оставить?': 'Which data to keep?',
  'Код входа отключён — задайте новый в «Настройки» → «Безопасность»':
    'PIN turned off — set a new one in “Settings” → “Security”',
  'Код для входа включён': 'PIN turned on',
  'Код для входа отключён': 'PIN turned off',
  'Код изменён': 'PIN changed',
  'Коды не совпали — задайте ещё раз': 'The PINs didn’t match — try again',
  'Копии в аккаунте больше нет. Опубликуйте данные устройства, чтобы синхронизация продолжилась.':
    'The account’s copy is gone. Publish this device’s data to keep syncing.',
  'Три последние копии дневника': 'The last three copies of the diary',
  'Хранятся на этом устройстве': 'Kept on this device',
  'Данные на этом устройстве ещё не заменялись': 'The data on this device has not been replaced yet',
  'Копии перед заменой': 'Copies kept before replacing',
  'Копия шифруется на устройстве ключом, который открывается только вашим паролем: сервер её прочитать не может.':
    'The copy is encrypted on your device with a key that only your password opens: the server can’t read it.',
  'Копия шифруется на устройстве; запасной ключ к ней хранится на сервере, чтобы данные вернулись после сброса пароля по почте.':
    'The copy is encrypted on your device; the server keeps a spare key so that your data comes back after a password reset by email.',
  Криптовалюта: 'Crypto',
  'Мы никогда не пишем первыми, не просим перевести деньги «для проверки», «на разблокировку» или «за выигрыш».':
    'We never write first, and never ask you to send money “to verify”, “to unlock” or “to claim a prize”.',
  'На других устройствах нужно будет войти заново': 'You will have to sign in again on other devices',
  'На устройстве и в аккаунте есть разные изменения. Выберите версию для всех устройств. Перед заменой обе версии сохранятся здесь в зашифрованных копиях.':
    'This device and the account have different changes. Choose the version for all your devices. Before anything is replaced, both versions are kept here as encrypted copies.',
  'На этом устройстве': 'On this device',
  'Написать в Telegram': 'Message us on Telegram',
  'Напишите сообщение': 'Write a message',
  'Наши адреса — только здесь, в приложении. Адресам из писем, чатов и комментариев не верьте.':
    'Our addresses are only here, in the app. Don’t trust addresses from emails, chats or comments.',
  'Не получилось открыть фото — выберите JPG или PNG': 'Couldn’t open the photo — choose a JPG or PNG',
  'Не удалось сохранить на устройстве — код не включён': 'Couldn’t save on this device — the PIN is not on',
  'Не удалось сохранить на устройстве — код остался прежним': 'Couldn’t save on this device — the PIN is unchanged',
  'Никому не сообщайте seed-фразу, приватный ключ, пароль и коды из писем — ни «поддержке», ни «администрации».':
    'Never tell anyone your seed phrase, private key, password or email codes — not “support”, not “the admins”.',
  'Обновление из аккаунта ожидает закрытия окна': 'An update from the account is waiting for the window to close',
  'Опубликовать данные устройства': 'Publish this device’s data',
  'Остаётся очистить данные приложения: «Настройки» Android → «Приложения» → Jovimar → «Хранилище» → «Очистить данные». Записи дневника пропадут, если у вас нет резервной копии.':
    'The only way left is to clear the app’s data: Android “Settings” → “Apps” → Jovimar → “Storage” → “Clear data”. Your diary entries will be lost unless you have a backup.',
  'Остаётся удалить данные приложения и восстановить дневник из резервной копии.':
    'The only way left is to delete the app’s data and restore the diary from a backup.',
  'Осторожно, мошенники': 'Beware of scammers',
  'Отключить код': 'Turn off PIN',
  'Отпечаток пальца': 'Fingerprint',
  Отправить: 'Send',
  Пароль: 'Password',
  'Перед отправкой сверьте первые и последние 6 знаков адреса и выберите ту же сеть: перевод в другой сети пропадёт.':
    'Before sending, check the first and last 6 characters of the address and choose the same network: a transfer on another network is lost.',
  'Повторите код': 'Repeat the PIN',
  'Подтвердите, чтобы входить по отпечатку': 'Confirm to unlock with your fingerprint',
  'Последняя копия': 'Latest copy',
  'Предложить идею': 'Suggest an idea',
  'Предыдущая копия': 'Earlier copy',
  'Привязать почту': 'Add an email',
  'Придумайте код из {n} цифр': 'Choose a {n}-digit PIN',
  'Приложение бесплатное и без рекламы. Пожертвование поможет оплачивать сервер и развивать новости, «Ruzer» и новые биржи.':
    'The app is free and has no ads. A donation helps pay for the server and develop the news, Voice and new exchanges.',
  'Приложите палец к сканеру': 'Touch the fingerprint sensor',
  'Приложить сведения об устройстве': 'Attach device details',
  'Сбросить код можно, войдя в аккаунт, — но это устройство в аккаунт не входило.':
    'A PIN is reset by signing in to your account — but this device isn’t signed in to one.',
  'Сбросить код': 'Reset PIN',
  'Сервер приложения ещё не подключён: сообщение сохранится на устройстве и уйдёт автоматически, когда он заработает.':
    'The app server isn’t connected yet: the message is kept on this device and sent automatically once it is.',
  'Слишком много попыток. Подождите {n} сек': 'Too many attempts. Wait {n} s',
  'Слишком простой код — выберите другой': 'That PIN is too simple — choose another',
  'Сменить код': 'Change PIN',
  'Сообщение отправлено': 'Message sent',
  'Сообщение сохранено — оно уйдёт, когда подключится сервер':
    'Message saved — it will be sent when the server connects',
  'Тема обращения': 'Topic',
  Сообщение: 'Message',
  'Сохраняю…': 'Saving…',
  'Спасибо, что пользуетесь Jovimar': 'Thank you for using Jovimar',
  Стереть: 'Erase',
  'Устройств со входом: {n}': 'Devices signed in: {n}',
  'Фото больше 25 МБ': 'The photo is larger than 25 MB',
  'Фото и скриншоты': 'Photos and screenshots',
  'Что добавить или изменить в приложении…': 'What to add or change in the app…',
  'Что случилось и что вы делали перед этим…': 'What happened, and what you were doing before it…',
  'Чтобы задать новый пароль, если забудете': 'To set a new password if you forget it',
  'Это устройство не доверено аккаунту — войдите заново в «Аккаунте» после сброса данных.':
    'The account doesn’t trust this device — sign in again under “Account” after clearing the data.',
  'дней: {n}, операций: {o}': 'days: {n}, operations: {o}',
  'до 4 · необязательно': 'up to 4 · optional',
  'есть новые изменения': 'there are new changes',
  команда: 'team',
  'копия от {t}': 'copy from {t}',
  'фото не приложились': 'photos could not be attached',
};
