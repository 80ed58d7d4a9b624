/**
 * The sheet with the project's addresses for donations. The addresses are set when the app is built, so no server
 * response or message can change them.
 */
import { T } from '../../foundation/i18n';
import { renderAssetIcon, icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { copyTextOrShow } from '../../foundation/ui/clipboard';
import './outbox.css';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { vibrate } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/** The number of characters at each end of an address that the user compares before sending. */
const CHECKED_LENGTH = 6;
const { QZ_DONATE: donationAddresses } = globalThis as {
  QZ_DONATE?: Partial<Record<'eth' | 'ton' | 'trx' | 'sol', string>>;
};

/**
 * The addresses for donations. An address is empty if the build has set none. BNB and ETH use the same address in two
 * networks.
 */
export const DONATION_ADDRESSES = [
  { id: 'bnb', coin: 'BNB', net: 'BNB Smart Chain (BEP20)', color: '#F3BA2F', addr: donationAddresses?.eth ?? '' },
  { id: 'eth', coin: 'ETH', net: 'Ethereum (ERC20)', color: '#8A92B2', addr: donationAddresses?.eth ?? '' },
  { id: 'ton', coin: 'TON', net: 'TON', color: '#0098EA', addr: donationAddresses?.ton ?? '' },
  { id: 'trx', coin: 'TRX', net: 'TRON (TRC20)', color: '#EB0029', addr: donationAddresses?.trx ?? '' },
  { id: 'sol', coin: 'SOL', net: 'Solana', color: '#14F195', addr: donationAddresses?.sol ?? '' },
] as const;

type DonationAddress = (typeof DONATION_ADDRESSES)[number];

const WARNINGS = [
  'Наши адреса — только здесь, в приложении. Адресам из писем, чатов и комментариев не верьте.',
  'Мы никогда не пишем первыми, не просим перевести деньги «для проверки», «на разблокировку» или «за выигрыш».',
  'Никому не сообщайте seed-фразу, приватный ключ, пароль и коды из писем — ни «поддержке», ни «администрации».',
  'Перед отправкой сверьте первые и последние 6 знаков адреса и выберите ту же сеть: перевод в другой сети пропадёт.',
];

function addressRow({ id, coin, net, color, addr }: DonationAddress): Markup {
  const picture = renderAssetIcon({ id: coin, ticker: coin, sym: `${coin}USDT`, kind: 'market', color });
  return html`<li>${picture}<b class="stretch">${coin} · ${net}</b>
    <button type="button" class="btn sm" data-donate="${id}">${icon('copy')}${T('Копировать')}</button>
    <code><b>${addr.slice(0, CHECKED_LENGTH)}</b>${addr.slice(CHECKED_LENGTH, -CHECKED_LENGTH)}<b>${addr.slice(-CHECKED_LENGTH)}</b></code></li>`;
}

function addressList(): MarkupPart {
  const rows = DONATION_ADDRESSES.filter(({ addr }) => addr).map(addressRow);
  if (rows.length === 0)
    return html`<p class="hint">${T('В этой сборке приложения адресов для пожертвований нет.')}</p>`;
  const shared = T(
    'Адреса BNB и ETH совпадают: это один кошелёк в двух сетях. Отправляйте только эту монету в её сети.',
  );
  return html`<div class="field"><span class="field-l">${T('Криптовалюта')}</span><ul class="donate-list">${rows}</ul></div>
    ${donationAddresses?.eth && html`<p class="hint">${shared}</p>`}`;
}

async function copyAddress({ coin, addr }: DonationAddress): Promise<void> {
  vibrate();
  await copyTextOrShow(addr, T('Адрес {c} скопирован — сверьте его в кошельке', { c: coin }));
}

export function openDonationSheet(): void {
  const why = T(
    'Приложение бесплатное и без рекламы. Пожертвование поможет оплачивать сервер и развивать новости, «Ruzer» и новые биржи.',
  );
  const warnings = WARNINGS.map((text) => html`<li>${T(text)}</li>`);
  const sheet = openSheet({
    title: T('Пожертвование'),
    body: html`<div class="form">
      <div class="donate-note">${icon('heart')}<b>${T('Спасибо, что пользуетесь Jovimar')}</b><p>${why}</p></div>
      <div class="donate-note">${icon('shield')}<b>${T('Осторожно, мошенники')}</b><ul>${warnings}</ul></div>
      ${addressList()}</div>`,
    buttons: [{ text: T('Закрыть'), onClick: (self) => self.close() }],
  });
  sheet.body.addEventListener('click', (event) => {
    const id = findClosestTarget(event, '[data-donate]')?.dataset['donate'];
    const donation = DONATION_ADDRESSES.find((one) => one.id === id);
    if (donation) void copyAddress(donation);
  });
}
