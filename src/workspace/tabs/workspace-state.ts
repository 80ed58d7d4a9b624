/** Stores the workspace's tabs and settings on this device. They are part of neither backups nor synchronisation. */
import { isWideScreen } from '../../app/wide';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { parseWorkspaceState } from './parse-workspace-state';
import type { WorkspaceState } from './types';

const RECORD_NAME = 'qz-term';

let workspaceState: WorkspaceState | null = null;

/**
 * Whether this is the Windows program. Only there the workspace has the favourites panel, the portfolio table and the
 * instrument's information sheet.
 */
export function isDesktopApp(): boolean {
  return native.desktop;
}

/** Whether a test or a special build has switched the workspace off with a global variable. */
export function isWorkspaceDisabledByFlag(): boolean {
  return Boolean((globalThis as { QZ_NO_TERM?: unknown }).QZ_NO_TERM);
}

/**
 * Whether instruments open in tabs. This is the case on computers and in wide windows. It stays true if the window is
 * made narrow while a tab is visible.
 */
export function isWorkspaceEnabled(): boolean {
  if (isWorkspaceDisabledByFlag()) return false;
  return (
    isDesktopApp() ||
    isWideScreen() ||
    matchMedia('(hover: hover) and (pointer: fine)').matches ||
    Boolean(workspaceState?.cur)
  );
}

export function getWorkspaceState(): WorkspaceState {
  return (workspaceState ??= parseWorkspaceState(store.loadAux(RECORD_NAME), isDesktopApp()));
}

/** Returns the state, or null if it hasn't been read yet. */
export function getLoadedWorkspace(): WorkspaceState | null {
  return workspaceState;
}

export function clearWorkspaceCache(): void {
  workspaceState = null;
}

/**
 * Saves the workspace's state. The current tab isn't saved, because the app always starts with the diary. Charts that a
 * smaller layout hides aren't saved either.
 */
export function saveWorkspace(changes?: Partial<WorkspaceState>): void {
  const state = Object.assign(getWorkspaceState(), changes);
  const tabs = state.tabs.map((tab) => ({ ...tab, aside: undefined }));
  store.saveAux(RECORD_NAME, { ...state, tabs, cur: undefined });
}
