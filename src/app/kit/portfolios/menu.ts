/** The sheet of one portfolio: rename, choose members, open, delete. */
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { html } from '../../../foundation/text/markup';
import { store } from '../../../foundation/store';
import { removePortfolio, renamePortfolio } from '../../../diary/portfolios/edit-portfolios';
import {
  countPortfolios,
  getCurrentPortfolioId,
  findPortfolioEntry,
  listPortfolios,
  type PortfolioEntry,
} from '../../../diary/registry/portfolio-registry';
import { openChosenPortfolio, runWhenTabBecomesLeader } from '../../../diary/portfolios/switch-portfolio';
import { listCombinedPortfoliosWith } from '../../../diary/combined/open-portfolio';
import { openCombinedPortfolioMembersSheet } from './members';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';
import { toast } from '../../../foundation/ui/toasts';
import { $ } from '../../../foundation/ui/elements';

type Sheet = ReturnType<typeof openSheet>;

function saveName(sheet: Sheet, id: string, after?: () => void): void {
  const name = $<HTMLInputElement>('input', sheet.body)?.value.trim();
  if (!name) {
    toast(T('Введите название'), 'err');
    return;
  }
  sheet.close();
  runWhenTabBecomesLeader(() => {
    renamePortfolio(id, name);
    void store.written();
    after?.();
  });
}

async function deletePortfolio(id: string, next: string | null, after?: () => void): Promise<void> {
  const linked = findPortfolioEntry(id)?.kind === 'api';
  const removed = removePortfolio(id);
  after?.();
  if (!removed) return toast(T('Не удалось удалить портфель'), 'err');
  if (!(await store.written())) return;
  // `forgetUnused` deletes the portfolio's API key from secure storage, unless another portfolio uses the key. An
  // unused key must not stay there, because it may allow trading.
  if (linked) QZ.apiui?.forgetUnused();
  toast(next === null ? T('Портфель удалён') : T('Портфель удалён — открыт «{n}»', { n: next }));
}

async function askToDelete(sheet: Sheet, { id, name }: PortfolioEntry, after?: () => void): Promise<void> {
  const other = listPortfolios().find((one) => one.id !== id);
  const next = id === getCurrentPortfolioId() && other ? T(other.name) : null;
  const text = QZ.cloud?.enabled()
    ? T(
        'Его активы, история и операции будут удалены из аккаунта и со всех ваших устройств. Остальные портфели не изменятся.',
      )
    : T('Его активы, история и операции будут удалены с этого устройства. Остальные портфели не изменятся.');
  const list = listCombinedPortfoliosWith(id)
    .map((combined) => T('«{n}»', { n: T(combined.name) }))
    .join(', ');
  const leaves = list ? ` ${T('Он исчезнет и из этих общих портфелей: {list}.', { list })}` : '';
  const count = QZ.alerts?.ofPortfolio(id).length ?? 0;
  const alerts = count > 0 ? ` ${T('Удалятся и оповещения о его стоимости: {n}.', { n: count })}` : '';
  const opens = next === null ? '' : ` ${T('Он сейчас открыт — после удаления откроется «{n}».', { n: next })}`;
  if (
    !(await askToConfirm(
      T('Удалить портфель «{n}»?', { n: T(name) }),
      text + leaves + alerts + opens,
      T('Удалить'),
      true,
    ))
  )
    return;
  sheet.close();
  runWhenTabBecomesLeader(() => deletePortfolio(id, next, after));
}

/**
 * Opens the sheet of a portfolio. `onChanged` is called after the portfolio was opened or deleted, or its name or
 * members were changed.
 */
export function openPortfolioMenu(id: string, onChanged?: () => void): void {
  const shown = findPortfolioEntry(id);
  if (!shown) return;
  const only = countPortfolios() < 2;
  openSheet({
    title: T(shown.name),
    cls: 'pf-sheet',
    body: html`<div class="form"><label class="field"><span class="field-l">${T('Название')}</span>
      <span class="in"><input value="${T(shown.name)}" autocomplete="off"></span></label>
      ${only && html`<p class="hint">${T('Это единственный портфель. Чтобы удалить его, сначала создайте другой.')}</p>`}</div>`,
    buttons: [
      ...(only
        ? []
        : [
            {
              text: T('Удалить'),
              cls: 'danger',
              icon: 'trash',
              onClick: (sheet: Sheet) => void askToDelete(sheet, shown, onChanged),
            },
          ]),
      ...(shown.kind === 'sum'
        ? [{ text: T('Состав'), icon: 'layers', onClick: () => void openCombinedPortfolioMembersSheet(id, onChanged) }]
        : []),
      ...(id === getCurrentPortfolioId()
        ? []
        : [
            {
              text: T('Открыть'),
              icon: 'arrowR',
              onClick: (sheet: Sheet) => {
                sheet.close();
                openChosenPortfolio(id, onChanged);
              },
            },
          ]),
      {
        text: T('Сохранить'),
        cls: 'primary',
        icon: 'check',
        onClick: (sheet: Sheet) => saveName(sheet, id, onChanged),
      },
    ],
  });
}
