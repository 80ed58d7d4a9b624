/**
 * The charts workspace: on a computer every instrument opens as a tab of one to four charts. The rooms behind it:
 *
 * - `tabs`: what is open, as the device remembers it, and the rule that one instrument is one tab
 * - `view`: the row of tabs and the tab on screen · `side`: the panel beside its charts
 * - `search`: the sheet that finds instruments · `favourites`, `columns`: the lists of the Windows program
 */
import type { AssetChart } from '../charts/widgets/asset/asset-chart';
import { engine } from '../diary/engine';
import { QZ } from '../foundation/qz';
import type { QuoteItem } from '../market/types';
import { baseKind, commodityOf, tvKind } from './search/instrument-types';
import { POPULAR } from './search/popular';
import { pick } from './search/sheet';
import { chartable } from './tabs/instrument-info';
import { enabled, clearWorkspaceCache, getLoadedWorkspace, isWorkspaceDisabled } from './tabs/state';
import { parseStoredQuote } from './tabs/parse-state';
import type { OpenOptions, OpenRequest } from './tabs/types';
import { snapshot as saveSnapshot } from './view/screenshot';
import { WorkspaceScreen } from './view/workspace-screen';
import { sheetOpen } from '../foundation/ui/sheets/stack';
import { $ } from '../foundation/ui/elements';

let screen: WorkspaceScreen | null = null;

/** At the end of every drawing of the shell. */
function mount(): void {
  const main = $('#app .main');
  if (main && !isWorkspaceDisabled()) (screen ??= new WorkspaceScreen()).mount(main);
}

/** A chart tab covers the diary's page. */
function isOn(): boolean {
  return Boolean(screen?.view);
}

/** False when there is no workspace, or no chart for it. */
function open(request: OpenRequest, how?: OpenOptions): boolean {
  return screen?.open(request, how) ?? false;
}

/** False: the caller shows its sheet. What is chosen in a sheet stays one. */
function takeOver(request: OpenRequest): boolean {
  return enabled() && !sheetOpen() && open(request);
}

function take(a: string, context?: { cat?: string | null }): boolean {
  return !QZ.setup?.isOpen() && takeOver({ a, cat: engine.category(context?.cat)?.name });
}

function takeQuote(item: QuoteItem | null | undefined): boolean {
  const q = parseStoredQuote(item);
  return q !== null && takeOver({ q });
}

function activate(id: string | null): void {
  screen?.activate(id);
}

function close(id: string): void {
  screen?.close(id);
}

function home(): void {
  if (getLoadedWorkspace()?.cur) activate(null);
}

/** All data were deleted: the tabs go too, and the charts that waited for them. */
function reset(): void {
  clearWorkspaceCache();
  activate(null);
}

/** After a switch between light and dark. */
function redraw(): void {
  screen?.redraw();
}

function activeWidget(): AssetChart | null {
  return screen?.view?.active().widget ?? null;
}

async function snapshot(): Promise<void> {
  if (screen?.view) await saveSnapshot(screen.view.active());
}

export const term = {
  mount,
  enabled,
  isOn,
  /** A tab stays on Back, and the page under it too. */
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
  chartable,
  pick,
  POPULAR,
  commodityOf,
  baseKind,
  tvKind,
};
QZ.term = term;
