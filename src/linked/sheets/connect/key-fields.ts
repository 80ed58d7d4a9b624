/** The input fields for the key of each exchange, and the instructions for creating one. */
import { renderNumberedSteps } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { api } from '../../api';
import type { KeyedExchangeId } from '../../connection/exchanges';
import { OKX_HOSTS } from '../../vault/detect-exchange';
import type { KeyFields } from '../../vault/keys';
import { renderTextField, renderInputCheckResult } from './form-fields';

/** The choice that detects the exchange by the format of the key. */
export const AUTO_DETECT = 'auto';

interface KeyForm {
  /** The instructions for creating a key, as phrases to translate. */
  help: readonly string[];
  /** What a key looks like. */
  sample?: string;
  hasPassphrase: boolean;
  /** Only set for OKX, whose keys work only on the regional site where they were created. */
  sites?: readonly string[];
}

/** The instructions and fields of the form, by the id of the chosen exchange or `AUTO_DETECT`. */
export const KEY_FORMS: Readonly<Record<string, KeyForm>> = {
  [AUTO_DETECT]: {
    hasPassphrase: true,
    help: [
      'Создайте на бирже API-ключ только для чтения («Read»): на OKX — профиль → «API», для Binance — в кабинете брокера → «API» → «New API key».',
      'Право вывода не включайте — ключ с ним приложение не примет. Торговля тоже не нужна.',
      'Вставьте сюда API Key и Secret Key (у OKX — ещё кодовую фразу). Биржу приложение узнает по самому ключу: у OKX он с дефисами, у Binance — 64 буквы и цифры.',
    ],
  },
  okx: {
    sample: 'xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx',
    hasPassphrase: true,
    sites: OKX_HOSTS,
    help: [
      'Откройте OKX (сайт или приложение) → профиль → «API» → «Создать ключ API».',
      'Права: отметьте только «Чтение» (Read). «Торговлю» и «Вывод» не включайте — ключ с правом вывода приложение не примет.',
      'Придумайте кодовую фразу (Passphrase). Секретный ключ OKX покажет один раз — сохраните его.',
      'Вставьте сюда API Key, Secret Key и кодовую фразу.',
    ],
  },
  binance: {
    sample: `${'x'.repeat(32)}…`,
    hasPassphrase: false,
    help: [
      'Откройте кабинет брокера и выберите вверху биржу Binance.',
      'Раздел «API» → «New API key»: дайте ключу имя и оставьте только «Read access» (чтение). «Trade access» не включайте, поле IP-адресов оставьте пустым.',
      'Подтвердите кодом Google Authenticator. Secret Key покажут один раз — сохраните его.',
      'Вставьте сюда API Key и Secret Key. Подойдёт и ключ, созданный на самой Binance: только чтение, без права вывода.',
    ],
  },
} satisfies Record<KeyedExchangeId | typeof AUTO_DETECT, KeyForm>;

const REGIONS = ['', ' (EEA)', ' (US)'];

export function renderKeyHelp(exchange: string): Markup {
  const lines = (KEY_FORMS[exchange]?.help ?? []).map((phrase) => T(phrase));
  return html`<details class="api-help"><summary class="link">${T('Как получить ключ')}${icon('chevD')}</summary>${renderNumberedSteps(...lines)}</details>`;
}

function renderDetectedExchange(fields: KeyFields): Markup {
  const { ex, why } = api.detect(fields);
  if (ex) return renderInputCheckResult(T('Похоже на ключ {ex}', { ex: api.exLabel(ex) }), true);
  return renderInputCheckResult(why === 'empty' ? '' : T('Не похоже на ключ OKX или Binance'));
}

function renderSiteField(sites: readonly string[], chosen: string): Markup {
  const options = sites.map(
    (host, place) => html`<option value="${host}" ${host === chosen && 'selected'}>${host}${REGIONS[place]}</option>`,
  );
  return html`<label class="field"><span class="field-l">${T('Сайт OKX')}</span><span class="in"><select>${options}</select>${icon('chevD')}</span></label>`;
}

export function renderKeyFields(exchange: string, fields: KeyFields): MarkupPart {
  const { sample, hasPassphrase, sites } = KEY_FORMS[exchange] ?? {};
  const placeholder = exchange === AUTO_DETECT ? T('Вставьте ключ — биржа определится сама') : sample;
  const hint = exchange === AUTO_DETECT && T('только для OKX');
  return [
    renderTextField(
      { name: 'key', label: 'API Key', placeholder },
      exchange === AUTO_DETECT && renderDetectedExchange(fields),
    ),
    renderTextField({ name: 'secret', label: 'Secret Key', masked: true }),
    hasPassphrase && renderTextField({ name: 'pass', label: T('Кодовая фраза (Passphrase)'), hint, masked: true }),
    sites && renderSiteField(sites, fields.host ?? ''),
  ];
}
