import type { Modules } from '../modules';
import { emit, off, on } from './bus';

/** Call-backs that the native host makes; each is set by the module that answers it. */
export interface NativeHostCallbacks {
  onBack: () => boolean;
  onPause: () => void;
  onResume: () => void;
  onSystemTheme: () => void;
  openAlerts: () => void;
  onUpdateProgress: (done: number, total: number) => void;
}

/**
 * The namespace object. Modules of lower folders are imported; those of higher folders,
 * the host and a developer's console are reached through here, where each may be missing.
 */
export interface Namespace extends Partial<Modules>, Partial<NativeHostCallbacks> {
  on: typeof on;
  off: typeof off;
  emit: typeof emit;
}

const page = globalThis as { QZ?: Namespace };

export const QZ: Namespace = Object.assign(page.QZ ?? {}, { on, off, emit });
page.QZ = QZ;
