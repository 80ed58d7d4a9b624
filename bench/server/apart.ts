import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';

/** Runs a file in a process of its own: what it costs there must not count as somebody's wait. */
export function apart(file: URL, ...args: string[]): ChildProcess {
  return fork(fileURLToPath(file), args, { execArgv: ['--import', 'tsx'] });
}
