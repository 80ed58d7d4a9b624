import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';

/** Runs a script in a process of its own, so that its work doesn't add to the measured response times. */
export function forkScript(file: URL, ...args: string[]): ChildProcess {
  return fork(fileURLToPath(file), args, { execArgv: ['--import', 'tsx'] });
}
