/** The actions of the buttons in the toolbar and in the headers of charts and the side panel, by data attribute. */
import { saveDiaryLater } from '../../app/save';
import { openStudyCatalogue } from '../../charts/indicators/sheets/study-catalogue-sheet';
import { getOpenDiarySettings } from '../../charts/model/chart-settings';
import { parsePriceChartType } from '../../charts/widgets/chart-controls';
import { toggleFavourite } from '../favourites/favourite-button';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { openChartInstrumentSearch } from '../search/instrument-search';
import { openInstrumentInfoSheet } from '../side/instrument-panel';
import { fitChartsToTabLayout, findTabLayout, removeChartFromTab } from '../tabs/tab-layouts';
import { saveWorkspace } from '../tabs/workspace-state';
import { openAllAlertsSheet } from './alerts-sheet';
import type { ChartCellView } from './chart-cell-view';
import { saveChartImage } from './chart-image';
import type { TabView } from './tab-view';
import { toggleReplay, openLiquidationBot } from './trading-tools';
import { vibrate } from '../../foundation/ui/elements';

interface ButtonClick {
  view: TabView;
  /** The chart whose header contains the button, or else the active chart. */
  cellView: ChartCellView;
  button: HTMLElement;
  value: string;
}

function setChartType({ cellView, value }: ButtonClick): void {
  cellView.cell.type = parsePriceChartType(value);
  cellView.widget.setType(cellView.cell.type);
  saveWorkspace();
}

function toggleAverageLine({ view, cellView }: ButtonClick): void {
  const on = !cellView.widget.state.avg;
  getOpenDiarySettings().chartAvg = on;
  saveDiaryLater();
  for (const { widget } of view.cellViews) widget.setAvg(on);
}

function toggleCellFavourite({ cellView }: ButtonClick): void {
  const favourite = cellView.getFavourite();
  if (favourite) toggleFavourite(favourite);
}

function changeLayout({ view: { tab, tabHost }, value }: ButtonClick): void {
  const layout = findTabLayout(value);
  if (!layout || layout.id === tab.lay) return;
  tabHost.changeTab(tab, (changed) => {
    changed.lay = layout.id;
    fitChartsToTabLayout(changed);
  });
}

function removeChart({ view, cellView }: ButtonClick): void {
  const cellIndex = view.cellViews.indexOf(cellView);
  view.tabHost.changeTab(view.tab, (tab) => removeChartFromTab(tab, cellIndex));
}

const BUTTON_ACTIONS: Readonly<Record<string, (press: ButtonClick) => unknown>> = {
  wsearch: ({ view }) => openChartInstrumentSearch((request) => view.open(request, { here: true })),
  wtype: setChartType,
  wstudies: () => openStudyCatalogue(),
  wavg: toggleAverageLine,
  wbell: ({ view }) => openAllAlertsSheet(view),
  wshot: ({ cellView }) => saveChartImage(cellView),
  wsim: ({ cellView }) => toggleReplay(cellView.widget),
  wdemo: ({ view }) => view.tradingPanel.toggle(),
  wbot: ({ cellView }) => openLiquidationBot(cellView.widget),
  wlay: changeLayout,
  wside: ({ view }) => view.sidePanel.toggle(),

  wstar: toggleCellFavourite,
  wtf: ({ cellView, button }) => cellView.openTimeframeMenu(button),
  wvenue: ({ cellView, button }) => cellView.openExchangeMenu(button),
  wremove: removeChart,

  wmode: ({ view, value }) => view.sidePanel.setMode(value),
  winfo: ({ view, cellView }) => openInstrumentInfoSheet(view.disposables, cellView),
  wleft: ({ view }) => view.sidePanel.switchSide(),
};

export function handleTabButtonClick(view: TabView, event: MouseEvent): void {
  const button = findClosestTarget(event, ':is(.term-bar, .tc-head, .ts-head) button');
  const [name = '', value = ''] = Object.entries(button?.dataset ?? {})[0] ?? [];
  const action = BUTTON_ACTIONS[name];
  if (!button || !action) return;
  vibrate();
  action({
    view,
    button,
    value,
    cellView: view.cellViews.find(({ element }) => element.contains(button)) ?? view.getActiveCell(),
  });
  view.drawToolbar();
}
