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

function setType({ shown, value }: Press): void {
  shown.cell.type = parsePriceType(value);
  shown.widget.setType(shown.cell.type);
  saveWorkspace();
}

function flipAverage({ view, shown }: Press): void {
  const on = !shown.widget.state.avg;
  getChartSettings().chartAvg = on;
  save();
  for (const { widget } of view.cells) widget.setAvg(on);
}

function flipFavourite({ shown }: Press): void {
  const favourite = shown.favourite();
  if (favourite) toggleFavourite(favourite);
}

function setLayout({ view: { tab, desk }, value }: Press): void {
  const layout = layOf(value);
  if (!layout || layout.id === tab.lay) return;
  desk.changeTab(tab, (changed) => {
    changed.lay = layout.id;
    fitCellsToLayout(changed);
  });
}

function remove({ view, shown }: Press): void {
  const at = view.cells.indexOf(shown);
  view.desk.changeTab(view.tab, (tab) => removeCell(tab, at));
}

const PRESSES: Readonly<Record<string, (press: Press) => unknown>> = {
  wsearch: ({ view }) => pick((request) => view.open(request, { here: true })),
  wtype: setType,
  wstudies: () => studiesSheet(),
  wavg: flipAverage,
  wbell: ({ view }) => alertsSheet(view),
  wshot: ({ shown }) => snapshot(shown),
  wsim: ({ shown }) => toggleReplay(shown.widget),
  wdemo: ({ view }) => view.demo.flip(),
  wbot: ({ shown }) => openLiquidationBot(shown.widget),
  wlay: setLayout,
  wside: ({ view }) => view.side.flip(),

  wstar: flipFavourite,
  wtf: ({ shown, button }) => shown.chooseTimeframe(button),
  wvenue: ({ shown, button }) => shown.chooseVenue(button),
  wremove: remove,

  wmode: ({ view, value }) => view.side.choose(value),
  winfo: ({ view, shown }) => showInfo(view.life, shown),
  wleft: ({ view }) => view.side.changeSides(),
};

export function handleButtonPress(view: TabView, event: MouseEvent): void {
  const button = closestTarget(event, ':is(.term-bar, .tc-head, .ts-head) button');
  const [name = '', value = ''] = Object.entries(button?.dataset ?? {})[0] ?? [];
  const answer = PRESSES[name];
  if (!button || !answer) return;
  haptic();
  answer({ view, button, value, shown: view.cells.find(({ element }) => element.contains(button)) ?? view.active() });
  view.syncBar();
}
