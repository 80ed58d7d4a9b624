/** The sheet with all alerts, which opens with the toolbar's bell. A click on an alert opens its chart. */
import { markAlertsAsRead } from '../../alerts/firing/alert-history';
import { AlertBoard, type BoardTab } from '../../alerts/sheets/alert-board';
import { openChartAlertSheet } from '../../charts/widgets/asset/asset-chart';
import { type AlertTarget, highlightAlertPrice } from '../../charts/widgets/annotations/reference-lines';
import { openAssetSheet } from '../../forms/asset-sheet/asset-sheet';
import { T } from '../../foundation/i18n';
import { getTabOptionsFromClick } from '../kit/events';
import { openSheetOwnedBy } from '../kit/owned-sheet';
import type { TabView } from './tab-view';

let lastTab: BoardTab | undefined;
let isOpen = false;

function openAlert(view: TabView, target: AlertTarget, event: MouseEvent): void {
  highlightAlertPrice(target);
  if (!view.open(target, getTabOptionsFromClick(event)) && target.a) openAssetSheet(target.a);
  view.refreshLines();
}

export function openAllAlertsSheet(view: TabView): void {
  if (isOpen) return;
  isOpen = true;
  const { sheet, life: disposables } = openSheetOwnedBy(view.disposables, {
    title: T('Оповещения'),
    cls: 'alerts-sheet',
  });
  disposables.add(() => {
    isOpen = false;
    markAlertsAsRead();
  });
  const board = new AlertBoard(sheet.body, {
    tab: lastTab,
    onTab: (tab) => (lastTab = tab),
    changed: () => view.refreshLines(),
    open(chart, event) {
      sheet.close();
      openAlert(view, chart, event);
    },
    add() {
      sheet.close();
      openChartAlertSheet(view.getActiveCell().widget);
    },
  });
  disposables.add(board.destroy);
}
