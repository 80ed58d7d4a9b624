/** The project's official contacts, and a warning against scammers who pretend to belong to the project. */
import { settingContentRow, settingCard, settingRow, settingIcon } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { copyTextOrShow } from '../../foundation/ui/clipboard';
import { enabled } from '../client/server-addresses';
import { isTelegramHandle, official, TELEGRAM_HOST } from '../session/telegram';
import { hintParagraph } from '../sheets/form-parts';
import { button, secRedraw } from './cards';

const FILE = 'qz-official';
/** These names are set when the app is built, so no server response can change them. */
const build = globalThis as { QZ_TELEGRAM_CHANNEL?: unknown; QZ_TELEGRAM_BOT?: unknown };

let askedAt = -Infinity;

export function getOfficialTelegramHandle(which: string): string | undefined {
  const handle = which === 'bot' ? build.QZ_TELEGRAM_BOT : build.QZ_TELEGRAM_CHANNEL;
  return isTelegramHandle(handle) ? handle : undefined;
}

function mailIn(record: { mail?: unknown } | null): string {
  const mail = record?.mail;
  return typeof mail === 'string' && /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>"]+$/.test(mail) ? mail : '';
}

async function askMail(known: string): Promise<void> {
  askedAt = Date.now();
  const mail = await official().then(mailIn, () => known);
  if (mail !== known && store.saveAux(FILE, { mail, at: Date.now() })) secRedraw();
}

function projectMail(): string {
  const known = mailIn(store.loadAux(FILE));
  if (enabled() && isOlderThan(askedAt, 6 * HOUR)) void askMail(known);
  return known;
}

export async function copyProjectMail(): Promise<void> {
  await copyTextOrShow(projectMail(), T('Адрес скопирован'));
}

function contact(sign: string, title: string, name: string, about: string, control: Markup): Markup {
  const note = html`<b class="sec-name">${name}</b>${about}`;
  return settingRow({ lead: settingIcon(sign), title, note }, control);
}

function opener(which: string): Markup {
  return html`<button type="button" class="btn sm" data-offopen="${which}">${T('Открыть')}</button>`;
}

function contacts(): MarkupPart[] {
  const [channel, bot, mail] = [getOfficialTelegramHandle('channel'), getOfficialTelegramHandle('bot'), projectMail()];
  return [
    channel &&
      contact(
        'news',
        T('Канал в Telegram'),
        `${TELEGRAM_HOST}/${channel}`,
        T('новости, выпуски, техработы'),
        opener('channel'),
      ),
    bot && contact('chat', T('Бот поддержки'), `@${bot}`, T('обращения и ответы команды'), opener('bot')),
    mail && contact('mail', T('Почта проекта'), mail, '', button(html`data-offcopy`, 'copy', T('Копировать'), 'sm')),
  ].filter(Boolean);
}

/** Returns the warning and a card with the official contacts. Contacts that this build doesn't have are left out. */
export function officialCards(): MarkupPart[] {
  const rows = contacts();
  const named = rows.length > 0;
  const never = T(
    'Команда Jovimar никогда не пишет первой в личные сообщения и не просит пароль, код входа, код из Telegram или почты, ключи API бирж, сид-фразу, а также перевести деньги или «подтвердить» кошелёк.',
  );
  const only = T(
    'Мы пишем только из официальных каналов ниже. Кто просит такое от нашего имени — мошенник: не отвечайте и сообщите в бот поддержки.',
  );
  const noOthers = T(
    'Других каналов, ботов и адресов у Jovimar нет. Сверяйте имя целиком: мошенники заводят похожие — с лишней буквой, подчёркиванием или цифрой.',
  );
  return [
    html`<section class="card sec-scam" role="note" data-key="scam">${settingIcon('shield')}
      <div><b>${T('Осторожно, мошенники')}</b><p>${never}</p>${getOfficialTelegramHandle('bot') && html`<p>${only}</p>`}</div></section>`,
    named &&
      settingCard({ key: 'official', title: T('Официальные каналы') }, [
        rows,
        settingContentRow(hintParagraph(noOthers)),
      ]),
  ];
}
