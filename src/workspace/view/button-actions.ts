/** The actions of the buttons in the toolbar and in the headers of charts and the side panel, by data attribute. */
import { save } from '../../app/save';
import { studiesSheet } from '../../charts/indicators/sheets/catalogue-sheet';
import { getChartSettings } from '../../charts/model/settings';
import { parsePriceType } from '../../charts/widgets/chart-controls';
import { toggleFavourite } from '../favourites/star';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { pick } from '../search/sheet';
import { showInfo } from '../side/instrument';
import { fitCellsToLayout, layOf, removeCell } from '../tabs/layouts';
import { saveWorkspace } from '../tabs/state';
import { alertsSheet } from './alerts';
import type { ChartCellView } from './chart-cell-view';
import { snapshot } from './screenshot';
import type { TabView } from './tab-view';
import { toggleReplay, openLiquidationBot } from './trading';
import { haptic } from '../../foundation/ui/elements';

interface Press {
  view: TabView;
  /** The chart whose header contains the button, or else the active chart. */
  shown: ChartCellView;
  button: HTMLElement;
  value: string;
}

function setType({ shown: cellView, value }: Press): void {
  cellView.cell.type = parsePriceType(value);
  cellView.widget.setType(cellView.cell.type);
  saveWorkspace();
}

function flipAverage({ view, shown: cellView }: Press): void {
  const on = !cellView.widget.state.avg;
  getChartSettings().chartAvg = on;
  save();
  for (const { widget } of view.cells) widget.setAvg(on);
}

function flipFavourite({ shown: cellView }: Press): void {
  const favourite = cellView.favourite();
  if (favourite) toggleFavourite(favourite);
}

function setLayout({ view: { tab, desk: tabHost }, value }: Press): void {
  const layout = layOf(value);
  if (!layout || layout.id === tab.lay) return;
  tabHost.changeTab(tab, (changed) => {
    changed.lay = layout.id;
    fitCellsToLayout(changed);
  });
}

function remove({ view, shown: cellView }: Press): void {
  const cellIndex = view.cells.indexOf(cellView);
  view.desk.changeTab(view.tab, (tab) => removeCell(tab, cellIndex));
}

const PRESSES: Readonly<Record<string, (press: Press) => unknown>> = {
  wsearch: ({ view }) => pick((request) => view.open(request, { here: true })),
  wtype: setType,
  wstudies: () => studiesSheet(),
  wavg: flipAverage,
  wbell: ({ view }) => alertsSheet(view),
  wshot: ({ shown: cellView }) => snapshot(cellView),
  wsim: ({ shown: cellView }) => toggleReplay(cellView.widget),
  wdemo: ({ view }) => view.demo.flip(),
  wbot: ({ shown: cellView }) => openLiquidationBot(cellView.widget),
  wlay: setLayout,
  wside: ({ view }) => view.side.flip(),

  wstar: flipFavourite,
  wtf: ({ shown: cellView, button }) => cellView.chooseTimeframe(button),
  wvenue: ({ shown: cellView, button }) => cellView.chooseVenue(button),
  wremove: remove,

  wmode: ({ view, value }) => view.side.choose(value),
  winfo: ({ view, shown: cellView }) => showInfo(view.life, cellView),
  wleft: ({ view }) => view.side.changeSides(),
};

export function handleButtonPress(view: TabView, event: MouseEvent): void {
  const button = closestTarget(event, ':is(.term-bar, .tc-head, .ts-head) button');
  const [name = '', value = ''] = Object.entries(button?.dataset ?? {})[0] ?? [];
  const action = PRESSES[name];
  if (!button || !action) return;
  haptic();
  action({ view, button, value, shown: view.cells.find(({ element }) => element.contains(button)) ?? view.active() });
  view.syncBar();
}
