/** The sheet in which the user enters an exchange key, for a new portfolio or for the open one. */
import { FormSheet } from '../../../account/sheets/form-sheet';
import { renderInfoNote, renderIntroParagraph } from '../../../account/sheets/form-parts';
import { saveDiaryNow } from '../../../app/save';
import { engine } from '../../../diary/engine';
import type { AccountConnection } from '../../../diary/types';
import { getErrorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import type { Markup } from '../../../foundation/text/markup';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { api } from '../../api';
import { createUnsupportedExchangeError } from '../../sync/fetch-snapshot';
import type { KeyFields } from '../../vault/keys';
import { formatShortDate } from '../card/connection-card';
import { isSyncResultSaved } from '../card/user-sync';
import { type AcceptedKey, storeExchangeKeyIfValid, type KeyCandidate } from './store-new-key';
import {
  syncNewLinkedPortfolio,
  createUnsyncedLinkedPortfolio,
  type NewLinkedPortfolio,
} from './create-linked-portfolio';
import { AUTO_DETECT, KEY_FORMS, renderKeyHelp, renderKeyFields } from './key-fields';
import { removeUnusedKeys, createOpenPortfolioConnectionGetter } from './device-connections';
import { renderChoiceField } from './form-fields';
import { showMessageDialog } from '../../../foundation/ui/sheets/dialogs';
import { vibrate } from '../../../foundation/ui/elements';
import { renderChoiceChips } from '../../../foundation/ui/choices';
import { toast } from '../../../foundation/ui/toasts';

/**
 * When a warning about a new key appears, and how long it stays, in milliseconds. It appears after the success message
 * has disappeared.
 */
const WARNING = { after: 2800, stays: 5200 };

/**
 * Returns the key to check, or an error message for the user. If the user has chosen the exchange, the fields aren't
 * checked here, because the vault checks them later.
 */
function createKeyCandidate(exchange: string, { key, secret, pass, host }: KeyFields): KeyCandidate | string {
  const ex = exchange === AUTO_DETECT ? api.detect({ key, secret, pass }).ex : exchange;
  if (!ex) return key ? T('Не удалось определить биржу по ключу. Выберите её вверху вручную.') : T('Введите API Key');
  const { hasPassphrase, sites } = KEY_FORMS[ex] ?? {};
  if (!hasPassphrase) return { ex, fields: { key, secret } };
  if (exchange !== AUTO_DETECT) return { ex, fields: { key, secret, pass, ...(sites && { host }) } };
  if (!pass) return T('Похоже на ключ OKX — введите его кодовую фразу (Passphrase)');
  return { ex, fields: { key, secret, pass }, sites };
}

/**
 * Connects a portfolio with a new key, which replaces this device's previous one. The keys of other devices stay, so
 * that these can go on reading the account.
 */
export async function replaceKeyOfConnection(
  connection: AccountConnection | null,
  { key, acct }: AcceptedKey,
): Promise<boolean> {
  if (!connection) return false;
  const old = api.keyFor(connection);
  const { hint, hints = [] } = connection;
  // The connection may already have the new key, because another device uses it.
  const others = hints.filter((one) => one !== old?.hint && one !== key.hint);
  Object.assign(
    connection,
    hint === old?.hint || hint === key.hint
      ? { hint: key.hint, pub: key.pub, hints: others }
      : { hints: [...others, key.hint] },
    { err: '', errAt: 0, acct: connection.acct || acct },
  );
  if ((await saveDiaryNow(T('Ключ подключён'))) && old && old.id !== key.id) removeUnusedKeys();
  return true;
}

function createPortfolio(
  portfolio: NewLinkedPortfolio,
  { key: { ex, hint, pub }, acct }: AcceptedKey,
): Promise<boolean> {
  const done = T('Портфель «{n}» подключён к {ex}', { n: portfolio.name, ex: api.exName(ex) });
  return createUnsyncedLinkedPortfolio(portfolio, { ex, hint, pub, acct }, done);
}

async function syncNewAccount({ warn }: AcceptedKey): Promise<void> {
  if (warn) setTimeout(() => toast(warn, '', WARNING.stays), WARNING.after);
  const result = await syncNewLinkedPortfolio();
  const from = api.link()?.from;
  if (result?.history && isSyncResultSaved(result) && from)
    toast(T('История счёта загружена с {d}', { d: formatShortDate(from) }), 'ok', 3600);
}

function renderIntro(connection: AccountConnection | null, exchange: string): Markup {
  const n = T(engine.get()?.settings.portfolioName ?? '');
  if (connection)
    return renderIntroParagraph(
      T('Портфель «{n}» подключён к {ex}. Введите ключ того же счёта.', { n, ex: api.exName(connection.ex) }),
    );
  const exchanges = api.keyed().map(({ id }) => [id, api.exLabel(id)] as const);
  return renderChoiceField(
    T('Биржа или брокер'),
    renderChoiceChips([[AUTO_DETECT, T('Определить по ключу'), 'search'], ...exchanges], exchange, 'mode'),
  );
}

/**
 * Opens the sheet in which the user enters an exchange key. `onAccepted` is called with a valid key and returns whether
 * a portfolio uses the key. If none does, the key is removed again, unless the vault had it before.
 */
function openKeySheet(
  connection: AccountConnection | null,
  onAccepted: (accepted: AcceptedKey) => Promise<boolean>,
): Sheet {
  let exchange = connection?.ex ?? AUTO_DETECT;
  let host = api.OKX_HOSTS[0];
  const readFields = (form: FormSheet): KeyFields => ({
    key: form.value('key').trim(),
    secret: form.value('secret').trim(),
    pass: form.value('pass'),
    host,
  });

  async function tryKey(candidate: KeyCandidate): Promise<void> {
    const accepted = await storeExchangeKeyIfValid({ ...candidate, acct: connection?.acct });
    const isCancelled = form.sheet.closed;
    form.sheet.close();
    if (!isCancelled && (await onAccepted(accepted))) await syncNewAccount(accepted);
    else accepted.removeFromVault();
  }

  const form = new FormSheet({
    title: connection ? T('Ключ {ex}', { ex: api.exName(connection.ex) }) : T('Новый API-портфель'),
    button: { icon: 'check' },
    label: ({ isBusy: busy }) => (busy ? T('Проверяем ключ…') : T('Подключить')),
    body: (self) => [
      renderIntro(connection, exchange),
      renderKeyHelp(exchange),
      renderKeyFields(exchange, readFields(self)),
      renderInfoNote(
        'shield',
        T(
          'Ключ хранится только на этом устройстве, зашифрованный системой. Ни сервер приложения, ни облачная копия его не получают: запросы подписываются на устройстве и идут прямо на биржу. Разрешено только чтение — ордера, переводы и вывод запрещены в самом приложении.',
        ),
      ),
    ],
    explainError: getErrorMessage,
    clickHandlers: {
      mode(self, { dataset }) {
        vibrate();
        exchange = dataset['mode'] ?? AUTO_DETECT;
        for (const name of ['key', 'secret', 'pass']) self.setValue(name, '');
        self.showProblem('');
      },
    },
    onSubmit(self) {
      const candidate = createKeyCandidate(exchange, readFields(self));
      return typeof candidate === 'string' ? self.showProblem(candidate) : self.run(() => tryKey(candidate));
    },
  });
  form.sheet.body.addEventListener('input', () => exchange === AUTO_DETECT && form.draw());
  form.sheet.body.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLSelectElement) host = target.value;
  });
  return form.sheet;
}

function showRefusal(reason: string): null {
  void showMessageDialog(T('Подключение по API'), reason);
  return null;
}

/**
 * Opens the sheet in which the user enters an exchange key: for a new portfolio, or with `relink` for the open one.
 * Returns null if no key can be entered, for example because this device can't store keys.
 */
export function openExchangeKeySheet(target: NewLinkedPortfolio | { relink: true }): Sheet | null {
  if (!api.supported())
    return showRefusal(
      T(
        'Подключение по API доступно в приложении для Android и Windows: ключ хранится там в защищённом хранилище системы.',
      ),
    );
  if (!('relink' in target)) return openKeySheet(null, (accepted) => createPortfolio(target, accepted));
  const connection = api.link();
  const getOpenConnection = createOpenPortfolioConnectionGetter();
  if (connection && api.retired(connection.ex)) return showRefusal(createUnsupportedExchangeError(connection).message);
  return connection && openKeySheet(connection, (accepted) => replaceKeyOfConnection(getOpenConnection(), accepted));
}
