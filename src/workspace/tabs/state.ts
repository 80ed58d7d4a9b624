/** The workspace's one record. It belongs to the device: no backup and no cloud copy carries it. */
import { wide } from '../../app/wide';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { parseWorkspaceState } from './parse-state';
import type { WorkspaceState } from './types';

const FILE = 'qz-term';

let record: WorkspaceState | null = null;

/** Favourites, the portfolio's table and the sheet of information are the Windows program's. */
export function hasWatchlist(): boolean {
  return native.desktop;
}

export function isWorkspaceDisabled(): boolean {
  return Boolean((globalThis as { QZ_NO_TERM?: unknown }).QZ_NO_TERM);
}

/** A computer. A window that is narrowed with a tab on screen stays one. */
export function enabled(): boolean {
  if (isWorkspaceDisabled()) return false;
  return hasWatchlist() || wide() || matchMedia('(hover: hover) and (pointer: fine)').matches || Boolean(record?.cur);
}

export function workspace(): WorkspaceState {
  return (record ??= parseWorkspaceState(store.loadAux(FILE), hasWatchlist()));
}

/** Null until somebody has needed it. */
export function getLoadedWorkspace(): WorkspaceState | null {
  return record;
}

export function clearWorkspaceCache(): void {
  record = null;
}

/** Without the current tab, since the app always opens on the diary, and without what waits for a larger layout. */
export function saveWorkspace(changes?: Partial<WorkspaceState>): void {
  const state = Object.assign(workspace(), changes);
  const tabs = state.tabs.map((tab) => ({ ...tab, aside: undefined }));
  store.saveAux(FILE, { ...state, tabs, cur: undefined });
}
