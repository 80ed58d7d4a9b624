/** Stores the workspace's tabs and settings on this device. They are part of neither backups nor synchronisation. */
import { wide } from '../../app/wide';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { parseWorkspaceState } from './parse-state';
import type { WorkspaceState } from './types';

const FILE = 'qz-term';

let record: WorkspaceState | null = null;

/**
 * Whether this is the Windows program. Only there the workspace has the favourites, the portfolio table and the
 * instrument's information sheet.
 */
export function hasWatchlist(): boolean {
  return native.desktop;
}

export function isWorkspaceDisabled(): boolean {
  return Boolean((globalThis as { QZ_NO_TERM?: unknown }).QZ_NO_TERM);
}

/**
 * Whether the device is a computer, where instruments open in tabs. This stays true if the window is made narrow while
 * a tab is visible.
 */
export function enabled(): boolean {
  if (isWorkspaceDisabled()) return false;
  return hasWatchlist() || wide() || matchMedia('(hover: hover) and (pointer: fine)').matches || Boolean(record?.cur);
}

export function workspace(): WorkspaceState {
  return (record ??= parseWorkspaceState(store.loadAux(FILE), hasWatchlist()));
}

/** Returns the state, or null if it hasn't been read yet. */
export function getLoadedWorkspace(): WorkspaceState | null {
  return record;
}

export function clearWorkspaceCache(): void {
  record = null;
}

/** Saves the state without the current tab, because the app always starts with the diary, and without hidden charts. */
export function saveWorkspace(changes?: Partial<WorkspaceState>): void {
  const state = Object.assign(workspace(), changes);
  const tabs = state.tabs.map((tab) => ({ ...tab, aside: undefined }));
  store.saveAux(FILE, { ...state, tabs, cur: undefined });
}
