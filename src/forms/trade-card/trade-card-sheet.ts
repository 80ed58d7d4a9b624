/** The sheet that shows a trade card, with options for its content and buttons to share it. */
import { saveDiaryLater } from '../../app/save';
import { engine } from '../../diary/engine';
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { canCopyImage } from '../../foundation/storage/file-dialogs';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { type TradeCardVisibility, type TradeCardData, getTradeCardData } from './trade-card-data';
import { copyTradeCard, saveTradeCard, shareTradeCard } from './share-image';
import { TradeCardView } from './trade-card-view';
import { createTradeCardFileName, getTradeCardCaption } from './trade-card-texts';
import './trade-card.css';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';

export interface TradeCardOptions {
  /** Whether the operation was added a moment ago. The sheet then also confirms that it was added. */
  fresh?: boolean;
}

function renderBody({ sell, show }: TradeCardData, isNew?: boolean): Markup {
  const renderCheckbox = (name: keyof TradeCardVisibility, label: string): Markup =>
    html`<label class="chk-row tc-opt"><input type="checkbox" data-tcshow="${name}" ${show[name] && 'checked'}><span>${label}</span></label>`;
  const added = isNew && html`<p class="pill pos">${icon('check')}${T('Операция добавлена — портфель пересчитан')}</p>`;
  const cost = renderCheckbox('cost', T('Показать, на сколько куплено ($)'));
  const pnl = renderCheckbox('pnl', sell ? T('Показать, сколько заработано ($)') : T('Показать прибыль ($)'));
  return html`${added}<div class="trade-card-box" id="trade-card-box"></div><div class="tc-opts">${cost}${pnl}</div>`;
}

/**
 * Returns a click handler that ignores further clicks until `work` has finished, because a browser refuses to open a
 * second share dialog. Errors are shown as a toast.
 */
function createButtonHandler(work: () => Promise<void>): () => Promise<void> {
  let isRunning = false;
  return async () => {
    if (isRunning) return;
    isRunning = true;
    try {
      await work();
    } catch (error) {
      toast(getErrorMessage(error), 'err');
    }
    isRunning = false;
  };
}

function createButtons(card: TradeCardView): SheetButton[] {
  const name = createTradeCardFileName(card.data);
  const send: SheetButton =
    native.desktop && canCopyImage()
      ? {
          text: T('Копировать'),
          icon: 'copy',
          id: 'tc-copy',
          onClick: createButtonHandler(() => copyTradeCard(card.getPng())),
        }
      : {
          text: T('Поделиться'),
          icon: 'send',
          onClick: createButtonHandler(() => shareTradeCard(name, card.getPng(), getTradeCardCaption(card.data))),
        };
  return [
    { text: T('Сохранить'), icon: 'download', onClick: createButtonHandler(() => saveTradeCard(name, card.getPng())) },
    { ...send, cls: 'primary' },
  ];
}

/**
 * Applies a changed checkbox to the card, and stores the choice for later cards. If the card can't be drawn, the
 * checkbox is reset, so that the shared card always matches the options.
 */
function updateVisibility(card: TradeCardView, checkbox: HTMLInputElement): void {
  const show = { ...card.data.show, [String(checkbox.dataset['tcshow'])]: checkbox.checked };
  try {
    card.setVisibility(show);
  } catch {
    checkbox.checked = !checkbox.checked;
    return toast(T('Не удалось обновить карточку'), 'err');
  }
  Object.assign(engine.get()?.settings ?? {}, { cardShow: { ...show } });
  saveDiaryLater();
}

function createView(data: TradeCardData): TradeCardView | null {
  try {
    return new TradeCardView(data);
  } catch (error) {
    console.error(error);
    return null;
  }
}

/**
 * Opens the sheet with an operation's trade card. Returns null if the operation is neither a purchase nor a sale, or if
 * its card can't be drawn.
 */
export function openTradeCard(operationId: string, options: TradeCardOptions = {}): Sheet | null {
  const data = getTradeCardData(operationId);
  const card = data && createView(data);
  if (!data || !card) return null;
  const sheet = openSheet({
    title: data.sell ? T('Продажа {t}', { t: data.ticker }) : T('Покупка {t}', { t: data.ticker }),
    cls: 'sheet-center card-sheet',
    body: renderBody(data, options.fresh),
    buttons: createButtons(card),
    onClose: () => card.close(),
  });
  sheet.body.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLInputElement && target.dataset['tcshow']) updateVisibility(card, target);
  });
  card.showIn(sheet.body.querySelector('#trade-card-box') ?? sheet.body);
  return sheet;
}
