/** The sheet with all alerts, which opens with the toolbar's bell. A click on an alert opens its chart. */
import { markRead } from '../../alerts/firing/alert-history';
import { AlertBoard, type BoardTab } from '../../alerts/sheets/alert-board';
import { chartAlert } from '../../charts/widgets/asset/asset-chart';
import { type AlertTarget, setAlertFocus } from '../../charts/widgets/annotations/reference-lines';
import { assetDetail } from '../../forms/asset-sheet/asset-sheet';
import { T } from '../../foundation/i18n';
import { getTabOptionsFromClick } from '../kit/events';
import { openSheetOwnedBy } from '../kit/owned-sheet';
import type { TabView } from './tab-view';

let lastTab: BoardTab | undefined;
let isOpen = false;

function openAlert(view: TabView, target: AlertTarget, event: MouseEvent): void {
  setAlertFocus(target);
  if (!view.open(target, getTabOptionsFromClick(event)) && target.a) assetDetail(target.a);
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
    markRead();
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
      chartAlert(view.getActiveCell().widget);
    },
  });
  disposables.add(board.destroy);
}
