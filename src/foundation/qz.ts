/**
 * Creates the global object `QZ`, through which a file uses modules that it must not import, usually because they
 * belong to a higher layer.
 */
import { emit, off, on } from './bus';

/** The app's modules by their names on `QZ`. `modules.ts` adds them to this type. */
export interface Modules {}

/** Functions that the native host calls. Each is set by the module that handles the call. */
export interface NativeHostCallbacks {
  onBack: () => boolean;
  onPause: () => void;
  onResume: () => void;
  onSystemTheme: () => void;
  openAlerts: () => void;
  onUpdateProgress: (done: number, total: number) => void;
}

/**
 * The global object `QZ`, which contains the app's modules. A file imports modules of lower layers directly, and uses
 * those of higher layers through `QZ`. Modules of its own layer are usually imported, too. The native host and a
 * developer's console also use `QZ`.
 *
 * In the running app no module is missing, because `main.ts` loads all of them first. They are optional here only for
 * unit tests and for the simulation in `years/`, which load a part of the app. So the `?.` in `QZ.alerts?.sync()` isn't
 * a case to handle.
 */
export interface Namespace extends Partial<Modules>, Partial<NativeHostCallbacks> {
  on: typeof on;
  off: typeof off;
  emit: typeof emit;
}

const page = globalThis as { QZ?: Namespace };

export const QZ: Namespace = Object.assign(page.QZ ?? {}, { on, off, emit });
page.QZ = QZ;
