/** The project's official contacts, and a warning against scammers who pretend to belong to the project. */
import {
  renderSettingContentRow,
  renderSettingCard,
  renderSettingRow,
  renderSettingIcon,
} from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { copyTextOrShow } from '../../foundation/ui/clipboard';
import { hasServerAddress } from '../client/server-addresses';
import { isTelegramHandle, fetchOfficialEmail, TELEGRAM_HOST } from '../session/telegram';
import { renderHintParagraph } from '../sheets/form-parts';
import { renderButtonWithIcon, redrawSecurityPage } from './cards';

const RECORD_NAME = 'qz-official';
/**
 * The Telegram names of the project's channel and bot. They are set when the app is built, so no server response can
 * change them.
 */
const buildSettings = globalThis as { QZ_TELEGRAM_CHANNEL?: unknown; QZ_TELEGRAM_BOT?: unknown };

let requestedAt = -Infinity;

export function getOfficialTelegramHandle(contactType: string): string | undefined {
  const handle = contactType === 'bot' ? buildSettings.QZ_TELEGRAM_BOT : buildSettings.QZ_TELEGRAM_CHANNEL;
  return isTelegramHandle(handle) ? handle : undefined;
}

function parseEmail(record: { mail?: unknown } | null): string {
  const mail = record?.mail;
  return typeof mail === 'string' && /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>"]+$/.test(mail) ? mail : '';
}

async function fetchProjectEmail(known: string): Promise<void> {
  requestedAt = Date.now();
  const mail = await fetchOfficialEmail().then(parseEmail, () => known);
  if (mail !== known && store.saveAux(RECORD_NAME, { mail, at: Date.now() })) redrawSecurityPage();
}

function getContactEmailAddress(): string {
  const known = parseEmail(store.loadAux(RECORD_NAME));
  if (hasServerAddress() && isOlderThan(requestedAt, 6 * HOUR)) void fetchProjectEmail(known);
  return known;
}

export async function copyContactEmailAddress(): Promise<void> {
  await copyTextOrShow(getContactEmailAddress(), T('Адрес скопирован'));
}

function contactRow(sign: string, title: string, name: string, about: string, control: Markup): Markup {
  const note = html`<b class="sec-name">${name}</b>${about}`;
  return renderSettingRow({ lead: renderSettingIcon(sign), title, note }, control);
}

function openButton(which: string): Markup {
  return html`<button type="button" class="btn sm" data-offopen="${which}">${T('Открыть')}</button>`;
}

function contactRows(): MarkupPart[] {
  const [channel, bot, mail] = [
    getOfficialTelegramHandle('channel'),
    getOfficialTelegramHandle('bot'),
    getContactEmailAddress(),
  ];
  return [
    channel &&
      contactRow(
        'news',
        T('Канал в Telegram'),
        `${TELEGRAM_HOST}/${channel}`,
        T('новости, выпуски, техработы'),
        openButton('channel'),
      ),
    bot && contactRow('chat', T('Бот поддержки'), `@${bot}`, T('обращения и ответы команды'), openButton('bot')),
    mail &&
      contactRow(
        'mail',
        T('Почта проекта'),
        mail,
        '',
        renderButtonWithIcon(html`data-offcopy`, 'copy', T('Копировать'), 'sm'),
      ),
  ].filter(Boolean);
}

/** Returns a warning against scammers and, if any official contacts are known, a card that lists them. */
export function renderOfficialContactCards(): MarkupPart[] {
  const rows = contactRows();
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
    html`<section class="card sec-scam" role="note" data-key="scam">${renderSettingIcon('shield')}
      <div><b>${T('Осторожно, мошенники')}</b><p>${never}</p>${getOfficialTelegramHandle('bot') && html`<p>${only}</p>`}</div></section>`,
    named &&
      renderSettingCard({ key: 'official', title: T('Официальные каналы') }, [
        rows,
        renderSettingContentRow(renderHintParagraph(noOthers)),
      ]),
  ];
}
