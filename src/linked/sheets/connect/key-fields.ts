/** The input fields for the key of each exchange, and the instructions for creating one. */
import { renderNumberedSteps } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { api } from '../../api';
import type { KeyFields } from '../../vault/keys';
import { renderTextField, renderInputCheckResult } from './form-fields';

/** The choice that detects the exchange by the format of the key. */
export const AUTO_DETECT = 'auto';

const KEY_HELP: Readonly<Record<string, readonly string[]>> = {
  [AUTO_DETECT]: [
    'Создайте на бирже API-ключ только для чтения («Read»): на OKX — профиль → «API», для Binance — в кабинете брокера → «API» → «New API key».',
    'Право вывода не включайте — ключ с ним приложение не примет. Торговля тоже не нужна.',
    'Вставьте сюда API Key и Secret Key (у OKX — ещё кодовую фразу). Биржу приложение узнает по самому ключу: у OKX он с дефисами, у Binance — 64 буквы и цифры.',
  ],
  okx: [
    'Откройте OKX (сайт или приложение) → профиль → «API» → «Создать ключ API».',
    'Права: отметьте только «Чтение» (Read). «Торговлю» и «Вывод» не включайте — ключ с правом вывода приложение не примет.',
    'Придумайте кодовую фразу (Passphrase). Секретный ключ OKX покажет один раз — сохраните его.',
    'Вставьте сюда API Key, Secret Key и кодовую фразу.',
  ],
  binance: [
    'Откройте кабинет брокера и выберите вверху биржу Binance.',
    'Раздел «API» → «New API key»: дайте ключу имя и оставьте только «Read access» (чтение). «Trade access» не включайте, поле IP-адресов оставьте пустым.',
    'Подтвердите кодом Google Authenticator. Secret Key покажут один раз — сохраните его.',
    'Вставьте сюда API Key и Secret Key. Подойдёт и ключ, созданный на самой Binance: только чтение, без права вывода.',
  ],
};

const REGIONS = ['', ' (EEA)', ' (US)'];

export function renderKeyHelp(exchange: string): Markup {
  const lines = (KEY_HELP[exchange] ?? []).map((phrase) => T(phrase));
  return html`<details class="api-help"><summary class="link">${T('Как получить ключ')}${icon('chevD')}</summary>${renderNumberedSteps(...lines)}</details>`;
}

function renderDetectedExchange(fields: KeyFields): Markup {
  const { ex, why } = api.detect(fields);
  if (ex) return renderInputCheckResult(T('Похоже на ключ {ex}', { ex: api.exLabel(ex) }), true);
  return renderInputCheckResult(why === 'empty' ? '' : T('Не похоже на ключ OKX или Binance'));
}

function renderSiteField(chosen: string): Markup {
  const options = api.OKX_HOSTS.map(
    (host, place) => html`<option value="${host}" ${host === chosen && 'selected'}>${host}${REGIONS[place]}</option>`,
  );
  return html`<label class="field"><span class="field-l">${T('Сайт OKX')}</span><span class="in"><select>${options}</select>${icon('chevD')}</span></label>`;
}

export function renderKeyFields(exchange: string, fields: KeyFields): MarkupPart {
  const sample = exchange === 'okx' ? 'xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx' : `${'x'.repeat(32)}…`;
  const placeholder = exchange === AUTO_DETECT ? T('Вставьте ключ — биржа определится сама') : sample;
  const hint = exchange === AUTO_DETECT && T('только для OKX');
  return [
    renderTextField(
      { name: 'key', label: 'API Key', placeholder },
      exchange === AUTO_DETECT && renderDetectedExchange(fields),
    ),
    renderTextField({ name: 'secret', label: 'Secret Key', masked: true }),
    exchange !== 'binance' &&
      renderTextField({ name: 'pass', label: T('Кодовая фраза (Passphrase)'), hint, masked: true }),
    exchange === 'okx' && renderSiteField(fields.host ?? ''),
  ];
}
