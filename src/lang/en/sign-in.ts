export default {
  'Аккаунт {l} создан': 'Account {l} created',
  'Пароль изменён, вы вошли: {l}': 'Password changed, signed in as {l}',
  'Вы вошли: {l}': 'Signed in as {l}',
  'Данные восстановлены из аккаунта {l}': 'Data restored from the account {l}',
  'данные сохранены в аккаунт': 'data saved to the account',
  'Аккаунт восстановлен — удаление отменено': 'Account restored — the deletion is canceled',
  'Вы вошли, но с копией данных не получилось: {e}':
    'You are signed in, but the copy of your data ran into a problem: {e}',
  'Вход и восстановление пароля': 'For signing in and resetting the password',
  'Новая почта заменит эту: входить и получать коды вы будете с неё. На старую придёт уведомление.':
    'The new email replaces this one: you will sign in with it and get codes there. The old one will be notified.',
  'Новая почта': 'New email',
  'Почта аккаунта': 'Account email',
  'Проверяю пароль…': 'Checking the password…',
  'Сменить почту': 'Change email',
  'Отправляю код…': 'Sending the code…',
  'Получить код': 'Get a code',
  'Это и есть почта аккаунта': 'That is the account’s current email',
  'Почта аккаунта: {m}': 'Account email: {m}',
  'Введите текущий пароль': 'Enter your current password',
  'Новый пароль совпадает со старым': 'The new password is the same as the old one',
  'Текущий пароль': 'Current password',
  'Новый пароль': 'New password',
  'Новый пароль ещё раз': 'Repeat the new password',
  'Копия данных в аккаунте останется как есть. На других устройствах нужно будет войти заново.':
    'The copy of your data in the account stays as it is. You will need to sign in again on other devices.',
  'Текущий пароль неверный': 'The current password is wrong',
  'Пароль изменён': 'Password changed',
  'Как проходит удаление': 'How deletion works',
  'Сразу: аккаунт выходит на всех устройствах, вход в него закрыт до восстановления.':
    'Right away: the account is signed out on all devices and stays closed unless you restore it.',
  '{n} дней аккаунт ждёт: всё на сервере сохраняется, на почту придёт письмо с датой удаления.':
    'The account waits for {n} days: everything is kept on the server, and you get an email with the deletion date.',
  'До тех пор посты, ответы и фото профиля остаются видны другим.':
    'Until then your posts, replies and profile photo stay visible to others.',
  'Передумали — просто войдите в аккаунт за эти дни: приложение предложит его восстановить со всеми данными.':
    'If you change your mind, just sign in during those days: the app will offer to restore it with all its data.',
  'После этого срока аккаунт, копии данных, профиль, посты и ответы удаляются навсегда — вернуть их будет нельзя.':
    'After that the account, the copies of your data, your profile, posts and replies are deleted for good and can’t be brought back.',
  'Аккаунт будет удалён {d}. Передумаете — просто войдите до этой даты.':
    'The account will be deleted on {d}. Changed your mind? Just sign in before that date.',
  'Аккаунт удалён': 'Account deleted',
  'Удалить аккаунт?': 'Delete the account?',
  'С сервера будут удалены аккаунт, ваши посты, ответы и реакции в «Ruzer» и все копии данных. Данные на этом устройстве останутся.':
    'The account, your posts, replies and reactions in Voice and all copies of your data will be deleted from the server. The data on this device stays.',
  'Показать пароль': 'Show password',
  'Код отправлен на {m}. Он действует 10 минут.': 'A code was sent to {m}. It is valid for 10 minutes.',
  'Код из письма': 'Code from the email',
  'Отправить код ещё раз': 'Send the code again',
  'Другая почта': 'Another email',
  'Этот сервер не отправляет почту: письмо с кодом напечатано в терминале, где он запущен, и лежит в папке letters его данных.':
    'This server sends no email: the email with the code is printed in the terminal where it runs, and kept in the “letters” folder of its data.',
  'Письма нет? Проверьте «Спам». Код приходит с адреса Jovimar.':
    'No email? Check your spam folder. The code comes from Jovimar’s address.',
  'Код аутентификатора': 'Authenticator code',
  'Аккаунт защищён аутентификатором. Введите 6 цифр из приложения-аутентификатора (Google Authenticator, Яндекс Ключ и т. п.).':
    'The account is protected by an authenticator. Enter the 6 digits from your authenticator app (Google Authenticator, Yandex Key or similar).',
  'Нет доступа к аутентификатору? Введите один из резервных кодов (вида abcd-efgh), полученных при подключении.':
    'No access to the authenticator? Enter one of the recovery codes (like abcd-efgh) that you got when setting it up.',
  'Яндекс ID': 'Yandex ID',
  'Войти через {p}': 'Sign in with {p}',
  'Быстрый вход': 'Quick sign-in',
  'или по почте и паролю': 'or with email and password',
  'Подтвердите вход в браузере': 'Confirm the sign-in in your browser',
  'Открылась страница {p}: войдите там и разрешите доступ к почте. Вход в Jovimar завершится сам — или введите код, который покажет страница.':
    'The {p} page has opened: sign in there and allow access to your email address. Jovimar will finish signing in automatically — or enter the code that the page shows.',
  'Код со страницы': 'Code from the page',
  'Открыть страницу ещё раз': 'Open the page again',
  'Войти так можно в аккаунт, почта которого совпадает с почтой {p}.':
    'This signs you in to the account with the same email as your {p} account.',
  'Введите пароль аккаунта': 'Enter the account’s password',
  '{p} подтвердил вход в аккаунт {m}. Копия его данных защищена сквозным шифрованием — сервер не хранит ключ к ней. Пароль аккаунта откроет её на этом устройстве.':
    '{p} confirmed the sign-in to {m}. Its copy of the data is end-to-end encrypted — the server holds no key to it. The account’s password opens it on this device.',
  'Забыли пароль?': 'Forgot your password?',
  'Создайте аккаунт': 'Create an account',
  '{p} подтвердил почту {m}. Аккаунта Jovimar с ней ещё нет — придумайте пароль, и он будет создан. Код из письма не нужен.':
    '{p} confirmed the email {m}. It has no Jovimar account yet — choose a password to create one. No email code is needed.',
  'Пароль ещё раз': 'Repeat the password',
  'Пароль шифрует копию ваших данных в аккаунте и нужен для входа по почте. Входить можно и через {p}.':
    'The password encrypts the copy of your data in the account and lets you sign in by email. You can also sign in with {p}.',
  'Сначала подтвердите вход на странице {p}': 'First confirm the sign-in on the {p} page',
  'Введите 8 цифр со страницы входа': 'Enter the 8 digits from the sign-in page',
  'Создать аккаунт': 'Create account',
  'Вход через {p}': 'Sign in with {p}',
  'Сервер пока не создаёт аккаунт таким способом — зарегистрируйтесь по почте и паролю':
    'The server can’t create an account this way yet — sign up with email and password',
  'Новый код через {n} сек': 'New code in {n} s',
  'Введите почту аккаунта. Придёт код — с ним вы зададите новый пароль, а данные в аккаунте останутся.':
    'Enter the account’s email. You will get a code to set a new password; the data in the account stays.',
  Почта: 'Email',
  'Если почта {m} привязана к аккаунту, на неё пришёл код. Он действует 10 минут.':
    'If {m} belongs to an account, a code was sent there. It is valid for 10 minutes.',
  'Аккаунт защищён аутентификатором: без его кода пароль не сменить.':
    'The account is protected by an authenticator: the password can’t be changed without its code.',
  'У аккаунта включено сквозное шифрование: ключ к копии данных был только у старого пароля, и сервер её открыть не может. С новым паролем копия в аккаунте будет удалена, а новой копией станут данные на этом устройстве. Вспомнили пароль — просто войдите с ним.':
    'The account uses end-to-end encryption: only the old password held the key to the copy of your data, and the server can’t open it. With a new password the copy in the account is deleted, and the data on this device becomes the new copy. If you remember the password, just sign in with it.',
  'На других устройствах нужно будет войти заново.': 'You will need to sign in again on other devices.',
  'Меняю пароль…': 'Changing the password…',
  'Удалить копию и сменить пароль': 'Delete the copy and change password',
  'Сменить пароль и войти': 'Change password and sign in',
  'Пароль — не короче 8 знаков': 'The password needs at least 8 characters',
  'Этот пароль слишком простой': 'This password is too simple',
  'Пароль не должен повторять адрес почты': 'The password must not repeat the email address',
  'Пароли не совпадают': 'The passwords don’t match',
  'Логин: от 3 до 24 знаков — буквы, цифры, «_», «.», «-», в начале буква':
    'Login: 3–24 characters — plain Latin or Russian letters, digits, “_”, “.”, “-”, starting with a letter',
  'В логине буквы одного алфавита: только латиница или только кириллица':
    'Use one alphabet in the login: only Latin or only Cyrillic',
  'Введите пароль': 'Enter the password',
  'Введите 6 цифр из письма': 'Enter the 6 digits from the email',
  'Введите 6 цифр аутентификатора или резервный код': 'Enter the authenticator’s 6 digits or a recovery code',
  Вход: 'Sign in',
  Регистрация: 'Sign up',
  'Войдите, чтобы вернуть данные из аккаунта и писать в «Ruzer».':
    'Sign in to get your data back from the account and to post in Voice.',
  'Аккаунт — это ваша почта и пароль. В нём хранится зашифрованная копия всех данных дневника: после переустановки или на новом устройстве войдите — и всё вернётся. Он же нужен, чтобы писать в «Ruzer».':
    'An account is your email and a password. It keeps an encrypted copy of your whole diary: sign in after a reinstall or on a new device, and everything comes back. You also need it to post in Voice.',
  'Регистрация временно недоступна: на сервере не настроена отправка писем.':
    'Signing up is unavailable for now: the server isn’t set up to send email.',
  'На почту придёт код подтверждения. Забудете пароль — восстановите его кодом из письма, данные останутся.':
    'You will get a confirmation code by email. If you forget the password, reset it with an emailed code; your data stays.',
  'Подтвердите почту': 'Confirm your email',
  'Вход с нового устройства': 'Signing in on a new device',
  'Это устройство входит в аккаунт впервые. Мы отправили код на {m} — так никто не войдёт, даже узнав пароль.':
    'This device is signing in for the first time. We sent a code to {m}, so nobody gets in with the password alone.',
  Подтвердить: 'Confirm',
  'Этот аккаунт удалён и исчезнет навсегда {d}. Восстановить его со всеми данными, постами и профилем?':
    'This account was deleted and will be gone for good on {d}. Restore it with all its data, posts and profile?',
  'Аккаунт удаляется': 'The account is being deleted',
  'Код уже отправлен — проверьте почту': 'The code was already sent — check your email',
  'Новый код отправлен': 'A new code was sent',
  'По адресу без https браузер не даёт шифрования, а аккаунту оно нужно. Откройте приложение по https или продолжайте без аккаунта: дневник хранится на этом устройстве.':
    'At an address without https the browser offers no encryption, and an account needs it. Open the app over https, or go on without an account: the diary is kept on this device.',
};
