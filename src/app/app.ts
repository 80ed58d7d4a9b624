/** The shell's face: the live state and everything that the shell does, in one object. */
import { QZ } from '../foundation/qz';
import { state } from './state';
import type { AppShell } from './types';

/** Each group of operations is one record of a file of its own, joined here. */
export const app = Object.assign(state, {});
QZ.app = app as typeof app & AppShell;
