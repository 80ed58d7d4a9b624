/** The sheet with all alerts, which opens with the toolbar's bell. A click on an alert opens its chart. */
import { markRead } from '../../alerts/firing/history';
import { AlertBoard, type BoardTab } from '../../alerts/sheets/board';
import { chartAlert } from '../../charts/widgets/asset/asset-chart';
import { type AlertTarget, setAlertFocus } from '../../charts/widgets/notes/lines';
import { assetDetail } from '../../forms/asset-sheet/sheet';
import { T } from '../../foundation/i18n';
import { getOpenOptions } from '../kit/events';
import { openOwnedSheet } from '../kit/owned-sheet';
import type { TabView } from './tab-view';

let lastTab: BoardTab | undefined;
let isOpen = false;

function openAlert(view: TabView, chart: AlertTarget, event: MouseEvent): void {
  setAlertFocus(chart);
  if (!view.open(chart, getOpenOptions(event)) && chart.a) assetDetail(chart.a);
  view.refreshLines();
}

export function alertsSheet(view: TabView): void {
  if (isOpen) return;
  isOpen = true;
  const { sheet, life } = openOwnedSheet(view.life, { title: T('Оповещения'), cls: 'alerts-sheet' });
  life.add(() => {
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
      chartAlert(view.active().widget);
    },
  });
  life.add(board.destroy);
}
