import { openAlertTarget } from '../../charts/widgets/annotations/reference-lines';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getAlertHistory, markAlertsAsRead } from '../firing/alert-history';
import { AlertBoard, type BoardOptions, type BoardTab } from './alert-board';
import { openAlertForm } from './rule-form';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/** Shows the alerts board in an element. The caller must call `destroy` when the board is no longer needed. */
function alertsBoard(root: HTMLElement, options?: BoardOptions): AlertBoard {
  return new AlertBoard(root, options);
}

/**
 * Opens the alerts board in a sheet. Without `tab`, the history is in front if it has unread entries, otherwise the
 * rules. Closing the sheet marks the entries as read.
 */
function alertsSheet(tab?: BoardTab): Sheet {
  const add = (): unknown => openAlertForm(null, board.draw);
  const sheet = openSheet({
    title: T('Оповещения'),
    cls: 'alerts-sheet',
    buttons: [{ text: T('Добавить оповещение'), cls: 'primary', icon: 'plus', onClick: add }],
    onClose() {
      board.destroy();
      markAlertsAsRead();
    },
  });
  const board = alertsBoard(sheet.body, {
    tab: tab ?? (getAlertHistory().some(({ read }) => !read) ? 'history' : 'active'),
    open(chart, event) {
      sheet.close();
      openAlertTarget(chart, event);
    },
  });
  return sheet;
}

export const alertForms = { alertsSheet, alertsBoard, alertForm: openAlertForm };
