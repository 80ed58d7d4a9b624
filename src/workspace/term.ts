/**
 * The module `QZ.term`: the charts workspace. On computers and in wide windows, instruments open in tabs with one to
 * four charts.
 * The folders:
 *
 * - `tabs`: the open tabs, their stored state, and the rules for opening and closing them
 * - `view`: the row of tabs and the visible tab
 * - `side`: the panel beside the charts
 * - `search`: the instrument search
 * - `favourites`: the instruments that the user watches, whether or not the portfolio holds them
 * - `columns`: list columns that the user can resize, hide and show
 */
import type { AssetChart } from '../charts/widgets/asset/asset-chart';
import { engine } from '../diary/engine';
import { QZ } from '../foundation/qz';
import type { QuoteItem } from '../market/types';
import { portfolioSetup } from '../views/setup/setup';
import { getTokenType, getCommodityOfToken, getTypeFromTradingView } from './search/instrument-types';
import { POPULAR_INSTRUMENTS } from './search/popular-instruments';
import { openChartInstrumentSearch } from './search/instrument-search';
import { isChartableAsset } from './tabs/instrument-info';
import {
  isWorkspaceEnabled,
  clearWorkspaceCache,
  getLoadedWorkspace,
  isWorkspaceDisabledByFlag,
} from './tabs/workspace-state';
import { parseStoredQuote } from './tabs/parse-workspace-state';
import type { OpenInstrumentOptions, OpenInstrumentRequest } from './tabs/types';
import { saveChartImage } from './view/chart-image';
import { WorkspaceScreen } from './view/workspace-screen';
import { isSheetOpen } from '../foundation/ui/sheets/stack';
import { $ } from '../foundation/ui/elements';

let screen: WorkspaceScreen | null = null;

/** Inserts the workspace into the app's frame. Must be called whenever the frame has been drawn again. */
function mount(): void {
  const main = $('#app .main');
  if (main && !isWorkspaceDisabledByFlag()) (screen ??= new WorkspaceScreen()).mount(main);
}

/** Returns whether a tab with charts is visible and covers the diary. */
function isOn(): boolean {
  return Boolean(screen?.tabView);
}

/** Opens an instrument. Returns false if the workspace isn't available or the instrument has no chart. */
function open(request: OpenInstrumentRequest, options?: OpenInstrumentOptions): boolean {
  return screen?.open(request, options) ?? false;
}

/**
 * Opens an instrument in a tab. Returns false if the caller has to open a sheet instead, for example because another
 * sheet is already open.
 */
function openInsteadOfSheet(request: OpenInstrumentRequest): boolean {
  return isWorkspaceEnabled() && !isSheetOpen() && open(request);
}

/**
 * Opens an asset's chart in a tab. Returns false if no tab was opened, so that the caller opens the asset's sheet
 * instead.
 */
function take(assetId: string, context?: { cat?: string | null }): boolean {
  return !portfolioSetup.isOpen() && openInsteadOfSheet({ a: assetId, cat: engine.category(context?.cat)?.name });
}

/** Opens the chart of a quoted instrument in a tab. Returns false if the caller has to open its sheet instead. */
function takeQuote(item: QuoteItem | null | undefined): boolean {
  const q = parseStoredQuote(item);
  return q !== null && openInsteadOfSheet({ q });
}

/** Shows the tab with this id. Null or an unknown id shows the diary. */
function activate(id: string | null): void {
  screen?.activate(id);
}

/** Closes a tab. If this would stop a running bot or lose the trades of a replay, the user is asked first. */
function close(id: string): void {
  screen?.close(id);
}

/** Shows the diary instead of the open chart tab. */
function home(): void {
  if (getLoadedWorkspace()?.cur) activate(null);
}

/** Closes all tabs and their charts after the user's data, including the stored tabs, were deleted. */
function reset(): void {
  clearWorkspaceCache();
  activate(null);
}

/** Draws the charts of the visible tab again after the device has switched between light and dark mode. */
function redraw(): void {
  screen?.redraw();
}

/** Returns the active chart of the visible tab, or null while the diary is visible. */
function activeWidget(): AssetChart | null {
  return screen?.tabView?.getActiveCell().widget ?? null;
}

/** Saves an image of the active chart as a PNG file. Does nothing while the diary is visible. */
async function snapshot(): Promise<void> {
  if (screen?.tabView) await saveChartImage(screen.tabView.getActiveCell());
}

export const workspaceModule = {
  mount,
  enabled: isWorkspaceEnabled,
  isOn,
  /**
   * Whether a chart tab covers the diary. The Back button then doesn't change the diary's page: in a browser it leaves
   * the tab, and in a native host it does nothing.
   */
  back: isOn,
  state: getLoadedWorkspace,
  open,
  take,
  takeQuote,
  activate,
  close,
  home,
  reset,
  redraw,
  activeWidget,
  snapshot,
  chartable: isChartableAsset,
  pick: openChartInstrumentSearch,
  POPULAR: POPULAR_INSTRUMENTS,
  commodityOf: getCommodityOfToken,
  baseKind: getTokenType,
  tvKind: getTypeFromTradingView,
};
QZ.term = workspaceModule;
