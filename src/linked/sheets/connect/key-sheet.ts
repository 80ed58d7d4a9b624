/** The sheet through which a key goes into the vault: for a new portfolio, or for the open one. */
import { Form } from '../../../account/sheets/form';
import { aside, lead } from '../../../account/sheets/pieces';
import { saveChange } from '../../../app/save';
import { engine } from '../../../diary/engine';
import type { ApiLink } from '../../../diary/types';
import { errorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import type { Markup } from '../../../foundation/text/markup';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { api } from '../../api';
import { unserved } from '../../sync/read';
import type { KeyFields } from '../../vault/keys';
import { shortDay } from '../card/card';
import { isWritten } from '../card/reading';
import { type Accepted, attempt, type Candidate } from './attempt';
import { firstReading, makePortfolio, type NewLinked } from './first-reading';
import { AUTO, help, keyFields } from './key-fields';
import { forgetUnused, stillOpen } from './links-here';
import { choiceField } from './pieces';
import { showAlert } from '../../../foundation/ui/sheets/dialogs';
import { haptic } from '../../../foundation/ui/elements';
import { chips } from '../../../foundation/ui/choices';
import { toast } from '../../../foundation/ui/toasts';

/** The warning waits until the toast of the success has gone. */
const WARNING = { after: 2800, stays: 5200 };

/** The key to try, or what is wrong with it. Where the exchange was chosen, the vault judges the fields. */
function candidateOf(shown: string, { key, secret, pass, host }: KeyFields): Candidate | string {
  const ex = shown === AUTO ? api.detect({ key, secret, pass }).ex : shown;
  if (!ex) return key ? T('Не удалось определить биржу по ключу. Выберите её вверху вручную.') : T('Введите API Key');
  if (ex !== 'okx') return { ex, fields: { key, secret } };
  if (shown !== AUTO) return { ex, fields: { key, secret, pass, host } };
  if (!pass) return T('Похоже на ключ OKX — введите его кодовую фразу (Passphrase)');
  return { ex, fields: { key, secret, pass }, sites: api.OKX_HOSTS };
}

export async function replaceKey(of: ApiLink | null, { key, acct }: Accepted): Promise<boolean> {
  if (!of) return false;
  const old = api.keyFor(of);
  Object.assign(of, { hint: key.hint, pub: key.pub, err: '', errAt: 0, acct: of.acct || acct });
  if ((await saveChange(T('Ключ подключён'))) && old && old.id !== key.id) forgetUnused();
  return true;
}

function newPortfolio(wanted: NewLinked, { key: { ex, hint, pub }, acct }: Accepted): Promise<boolean> {
  const done = T('Портфель «{n}» подключён к {ex}', { n: wanted.name, ex: api.exName(ex) });
  return makePortfolio(wanted, { ex, hint, pub, acct }, done);
}

async function readAccount({ warn }: Accepted): Promise<void> {
  if (warn) setTimeout(() => toast(warn, '', WARNING.stays), WARNING.after);
  const result = await firstReading();
  const from = api.link()?.from;
  if (result?.history && isWritten(result) && from)
    toast(T('История счёта загружена с {d}', { d: shortDay(from) }), 'ok', 3600);
}

function opening(of: ApiLink | null, shown: string): Markup {
  const n = T(engine.get()?.settings.portfolioName ?? '');
  if (of) return lead(T('Портфель «{n}» подключён к {ex}. Введите ключ того же счёта.', { n, ex: api.exName(of.ex) }));
  const exchanges = api.keyed().map(({ id }) => [id, api.exLabel(id)] as const);
  return choiceField(
    T('Биржа или брокер'),
    chips([[AUTO, T('Определить по ключу'), 'search'], ...exchanges], shown, 'mode'),
  );
}

/** `use` answers whether a portfolio has taken the key. */
function keySheet(of: ApiLink | null, use: (accepted: Accepted) => Promise<boolean>): Sheet {
  let shown = of?.ex ?? AUTO;
  let host = api.OKX_HOSTS[0];
  const typed = (form: Form): KeyFields => ({
    key: form.value('key').trim(),
    secret: form.value('secret').trim(),
    pass: form.value('pass'),
    host,
  });

  async function tryKey(candidate: Candidate): Promise<void> {
    const accepted = await attempt({ ...candidate, acct: of?.acct });
    const calledOff = form.sheet.closed;
    form.sheet.close();
    if (!calledOff && (await use(accepted))) await readAccount(accepted);
    else accepted.forget();
  }

  const form = new Form({
    title: of ? T('Ключ {ex}', { ex: api.exName(of.ex) }) : T('Новый API-портфель'),
    button: { icon: 'check' },
    label: ({ busy }) => (busy ? T('Проверяем ключ…') : T('Подключить')),
    body: (self) => [
      opening(of, shown),
      help(shown),
      keyFields(shown, typed(self)),
      aside(
        'shield',
        T(
          'Ключ хранится только на этом устройстве, зашифрованный системой. Ни сервер приложения, ни облачная копия его не получают: запросы подписываются на устройстве и идут прямо на биржу. Разрешено только чтение — ордера, переводы и вывод запрещены в самом приложении.',
        ),
      ),
    ],
    explain: errorMessage,
    clicks: {
      mode(self, { dataset }) {
        haptic();
        shown = dataset['mode'] ?? AUTO;
        for (const name of ['key', 'secret', 'pass']) self.fill(name, '');
        self.refuses('');
      },
    },
    press(self) {
      const candidate = candidateOf(shown, typed(self));
      return typeof candidate === 'string' ? self.refuses(candidate) : self.run(() => tryKey(candidate));
    },
  });
  form.sheet.body.addEventListener('input', () => shown === AUTO && form.draw());
  form.sheet.body.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLSelectElement) host = target.value;
  });
  return form.sheet;
}

function refuse(why: string): null {
  void showAlert(T('Подключение по API'), why);
  return null;
}

export function connect(wanted: NewLinked | { relink: true }): Sheet | null {
  if (!api.supported())
    return refuse(
      T(
        'Подключение по API доступно в приложении для Android и Windows: ключ хранится там в защищённом хранилище системы.',
      ),
    );
  if (!('relink' in wanted)) return keySheet(null, (accepted) => newPortfolio(wanted, accepted));
  const of = api.link();
  const linkNow = stillOpen();
  if (of && api.retired(of.ex)) return refuse(unserved(of).message);
  return of && keySheet(of, (accepted) => replaceKey(linkNow(), accepted));
}
