/** The texts of the e-mails in the server's three languages. */
import type { ClientInfo, Language } from '../requests/kit/client-info';
import type { EmailContent } from './message';

export type CodePurpose = 'register' | 'login' | 'reset' | 'change' | 'nick';

interface Texts {
  codeFor: Record<CodePurpose, string>;
  codeNote: string;
  noAccount: string;
  signIn: string;
  signInNote: string;
  browser: string;
  moved: string;
  movedNote: string;
  deleted: string;
  deletedNote: string;
}

const TEXTS: Record<Language, Texts> = {
  ru: {
    codeFor: {
      register: 'Код для регистрации в Jovimar',
      login: 'Код для входа в Jovimar с нового устройства',
      reset: 'Код для нового пароля в Jovimar',
      change: 'Код для смены почты в Jovimar',
      nick: 'Код для смены имени в Jovimar',
    },
    codeNote:
      'Он действует 10 минут. Никому его не сообщайте: поддержка коды не спрашивает.\n' +
      'Если вы его не запрашивали, ничего не вводите.',
    noAccount:
      'Для этой почты запросили новый пароль, но аккаунта Jovimar с ней нет.\n' +
      'Возможно, вы регистрировались с другой почтой. Если это были не вы, ничего делать не нужно.',
    signIn: 'Новый вход в ваш аккаунт Jovimar',
    signInNote: 'Если это были не вы, завершите этот сеанс на странице «Безопасность» и смените пароль.',
    browser: 'Браузер',
    moved: 'У вашего аккаунта Jovimar новая почта',
    movedNote: 'На эту почту коды больше не придут. Если это были не вы, сразу напишите в поддержку из приложения.',
    deleted: 'Ваш аккаунт Jovimar будет удалён',
    deletedNote: 'Передумали или это были не вы — войдите в аккаунт до этой даты, и он вернётся со всеми данными.',
  },
  en: {
    codeFor: {
      register: 'Your code to sign up for Jovimar',
      login: 'Your code to sign in to Jovimar on a new device',
      reset: 'Your code for a new Jovimar password',
      change: 'Your code to change your e-mail in Jovimar',
      nick: 'Your code to change your name in Jovimar',
    },
    codeNote:
      "It is valid for 10 minutes. Don't share it with anyone: support never asks for codes.\n" +
      "If you didn't ask for it, don't enter it anywhere.",
    noAccount:
      'Somebody asked for a new password for this address, but it has no Jovimar account.\n' +
      "You may have signed up with another address. If it wasn't you, there is nothing to do.",
    signIn: 'A new sign-in to your Jovimar account',
    signInNote: "If it wasn't you, end that session on the Security page and change your password.",
    browser: 'Browser',
    moved: 'Your Jovimar account has a new e-mail address',
    movedNote: "No more codes will come to this one. If it wasn't you, write to support from the app at once.",
    deleted: 'Your Jovimar account will be deleted',
    deletedNote: "If you change your mind, or it wasn't you, sign in before then and it comes back with all its data.",
  },
  zh: {
    codeFor: {
      register: '您的 Jovimar 注册验证码',
      login: '您在新设备上登录 Jovimar 的验证码',
      reset: '您重设 Jovimar 密码的验证码',
      change: '您更换 Jovimar 邮箱的验证码',
      nick: '您更改 Jovimar 昵称的验证码',
    },
    codeNote: '验证码 10 分钟内有效。请勿告诉任何人：客服不会索要验证码。\n如果不是您本人操作，请勿在任何地方输入。',
    noAccount:
      '有人为此邮箱申请重设密码，但该邮箱没有 Jovimar 账户。\n您可能是用其他邮箱注册的。如果不是您本人操作，请忽略此邮件。',
    signIn: '您的 Jovimar 账户有新的登录',
    signInNote: '如果不是您本人操作，请在“安全”页面结束该会话并更改密码。',
    browser: '浏览器',
    moved: '您的 Jovimar 账户已更换邮箱',
    movedNote: '此邮箱将不再收到验证码。如果不是您本人操作，请立即在应用中联系客服。',
    deleted: '您的 Jovimar 账户将被删除',
    deletedNote: '如果您改变主意或不是您本人操作，请在此之前登录，账户及全部数据即可恢复。',
  },
};

export function formatUtcDateTime(timestamp: number): string {
  return `${new Date(timestamp).toISOString().slice(0, 16).replace('T', ' ')} UTC`;
}

/** Creates an e-mail in which `fact`, for example the code, is on a line of its own. */
function createEmail(subject: string, fact: string, note: string): EmailContent {
  return { subject, text: `${subject}:\n\n${fact}\n\n${note}` };
}

export function createVerificationCodeEmail(language: Language, purpose: CodePurpose, code: string): EmailContent {
  const { codeFor, codeNote } = TEXTS[language];
  return createEmail(codeFor[purpose], code, codeNote);
}

export function createAccountNotFoundEmail(language: Language): EmailContent {
  return { subject: 'Jovimar', text: TEXTS[language].noAccount };
}

/**
 * Events of an account about which its owner is informed by e-mail: a new sign-in, a changed e-mail address, and a
 * requested deletion.
 */
export type AccountEvent = 'signIn' | 'moved' | 'deleted';

export function createSecurityEmail(
  language: Language,
  event: AccountEvent,
  descriptions: readonly string[],
): EmailContent {
  const texts = TEXTS[language];
  return createEmail(texts[event], descriptions.join('\n\n'), texts[`${event}Note`]);
}

export function describeSignIn({ language, platform, version, ip }: ClientInfo): string {
  const app = new Map(Object.entries({ android: 'Android', windows: 'Windows', web: TEXTS[language].browser }));
  const name = app.get(platform);
  return [name && `${name} ${version}`.trim(), `IP ${ip}`, formatUtcDateTime(Date.now())].filter(Boolean).join('\n');
}
