/** Texts for the user that explain why a request to the app's server failed. */
import { T, appendReason } from '../../foundation/i18n';
import { formatNumber } from '../../foundation/text/numbers';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ClientErrorCode, UserFacingErrorCode } from '../../foundation/network/error-codes';
import type { ServerError } from '../server-error';

const ERROR_TEXTS: Readonly<Record<UserFacingErrorCode | ClientErrorCode, string>> = {
  login_format: 'Имя: от 3 до 24 знаков — буквы, цифры, «_», «.», «-», в начале буква',
  login_mixed: 'В имени буквы одного алфавита: только латиница или только кириллица',
  login_reserved: 'Такое имя занято служебными именами — выберите другое',
  login_taken: 'Это имя уже занято',
  bad_login: 'Неверная почта или пароль',
  profile_required: 'Чтобы писать в «Ruzer», выберите имя в профиле',
  nick_too_soon: 'Имя можно менять раз в полгода — следующее через {t}',
  mail_required: 'Чтобы сменить имя, привяжите к аккаунту почту — код придёт на неё',
  bad_image: 'Нужна фотография в формате JPG или PNG',
  bad_video: 'Выберите видео MP4, MOV или WebM',
  bad_source: 'Укажите источник новости — ссылку на издание',
  bad_password: 'Неверный пароль',
  locked: 'Слишком много неверных паролей — попробуйте через {t}',
  bad_key: 'Не получилось подготовить ключ — обновите приложение',
  register_required: 'Нужен аккаунт: войдите или зарегистрируйтесь',
  unauthorized: 'Войдите в аккаунт',
  banned: 'Аккаунту временно запрещено писать в «Ruzer»',
  too_soon: 'Не так часто — попробуйте через {t}',
  too_many: 'На сегодня достаточно — попробуйте позже',
  duplicate: 'Такой текст уже опубликован',
  too_many_links: 'Слишком много ссылок — не больше трёх',
  links_new_account: 'Первый час после регистрации ссылки публиковать нельзя',
  text_too_long: 'Текст слишком длинный',
  title_too_long: 'Заголовок слишком длинный',
  text_required: 'Напишите текст',
  forbidden: 'Это может сделать только автор',
  own: 'Это ваша запись',
  not_found: 'Запись удалена или скрыта',
  conflict: 'Копия в аккаунте изменилась на другом устройстве',
  backup_required: 'Нужно сохранить копию заново',
  local_changed: 'Данные на устройстве изменились во время загрузки. Повторите выбор.',
  recovery_failed: 'Не удалось сохранить копии перед заменой. Освободите место на устройстве.',
  cancelled: 'Сессия завершена — войдите снова',
  too_large: 'Слишком большая копия данных',
  no_space: 'На сервере закончилось место — попробуйте позже',
  password_required: 'Нужен пароль',
  wrong_code: 'Неверный код',
  expired: 'Код устарел — запросите новый',
  too_many_attempts: 'Слишком много попыток — запросите новый код',
  mail_off: 'Почта на сервере пока не настроена',
  mail_not_configured: 'Почта на сервере пока не настроена',
  mail_failed: 'Не получилось отправить письмо — попробуйте позже',
  bad_contact: 'Введите адрес электронной почты',
  domain_not_allowed: 'Этот почтовый сервис пока не поддерживается',
  mail_taken: 'Аккаунт с этой почтой уже есть',
  decrypt: 'Не получилось расшифровать копию — пароль не подходит к ней',
  totp_wrong: 'Неверный код аутентификатора',
  totp_used: 'Этот код уже использован — дождитесь следующего',
  totp_required: 'Введите 6 цифр аутентификатора или резервный код',
  totp_setup: 'Начните подключение аутентификатора заново',
  totp_on: 'Аутентификатор уже подключён',
  no_account: 'Аккаунта с этой почтой ещё нет',
  no_email: 'Сервис входа не передал почту — разрешите доступ к ней',
  oauth_off: 'Этот способ входа пока не настроен на сервере',
  oauth_provider: 'Сервис входа не подтвердил вход — попробуйте ещё раз',
  oauth_denied: 'Вход отменён',
  maintenance: 'На сервере технические работы',
  appeal_exists: 'Апелляция на эту блокировку уже подана',
  level_required: 'Этот стикер откроется с рейтингом {n}',
  rating_negative: 'Пока рейтинг ниже нуля, оформление профиля не меняется',
  special_glow: 'Особая подсветка — только со стикером звания',
  not_banned: 'Аккаунт не заблокирован',
  tg_link: 'Сервер прислал неверную ссылку на бота',
  no_crypto: 'Шифрование недоступно на этом устройстве',
};

/**
 * The texts for the user by the server's error code. This is a map and not an object, because the server may send any
 * text as its error code, even the name of a built-in property.
 */
const TEXTS_BY_CODE: ReadonlyMap<unknown, string> = new Map(Object.entries(ERROR_TEXTS));

/** The field of the server's response that explains an error, such as the reason for a ban, by error code. */
const DETAIL_FIELDS: ReadonlyMap<unknown, string> = new Map<UserFacingErrorCode, string>([
  ['banned', 'reason'],
  ['maintenance', 'text'],
]);

function formatWaitTime(seconds: unknown): string {
  const s = Math.max(1, Math.round(Number(seconds) || 60));
  if (s < 90) return T('{n} сек', { n: s });
  if (s < 5400) return T('{n} мин', { n: Math.ceil(s / 60) });
  if (s < 172_800) return T('{n} ч', { n: Math.ceil(s / 3600) });
  return T('{n} дн.', { n: Math.ceil(s / 86_400) });
}

function formatErrorText(phrase: string, { code, retryAfter, body }: Partial<ServerError>): string {
  const responseBody = recordOrEmpty(body);
  const requiredRating = responseBody['need'] == null ? '…' : formatNumber(Number(responseBody['need']), 0);
  const text = T(phrase, { t: formatWaitTime(retryAfter), n: requiredRating });
  const detail = responseBody[DETAIL_FIELDS.get(code) ?? ''];
  return typeof detail === 'string' ? appendReason(text, detail) : text;
}

/** Returns a translated text for the user. If the error code is unknown, the text depends on the HTTP status. */
export function getServerErrorText(failed: unknown): string {
  const error: Partial<ServerError> = recordOrEmpty(failed);
  const { offline, code, status, message = '' } = error;
  if (offline) return message;
  // `too_many` means that the daily limit is used up, unless the wait is shorter than a minute: then it is only the
  // rate limit of the IP address.
  const isShortLimit = code === 'too_many' && Number(error.retryAfter) < 60;
  const phrase = isShortLimit ? undefined : TEXTS_BY_CODE.get(code);
  if (phrase) return formatErrorText(phrase, error);
  if (!status) return T('Нет связи с сервером приложения');
  if (status === 429) return T('Слишком много запросов — попробуйте чуть позже');
  if (status >= 500) return T('Сервер приложения временно недоступен');
  return message || T('Ошибка');
}
