/**
 * Starts a program as a process group, so that all processes of a browser can be found and killed. Linux lists them in
 * `/proc`.
 */
import { spawn, type SpawnOptions } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

const STAT = /^\d+ \((.*)\) (\S) \d+ (\d+)/;

export class ProcessGroup {
  private readonly group: number | undefined;

  constructor(command: string, args: readonly string[], options: SpawnOptions) {
    this.group = spawn(command, args, { ...options, detached: true }).pid;
  }

  /** Returns the ids of the group's running processes, or only of those called `name`. */
  private listProcesses(name?: string): string[] {
    return readdirSync('/proc').filter((entry) => {
      try {
        const [, own, state, group] = STAT.exec(readFileSync(`/proc/${entry}/stat`, 'utf8')) ?? [];
        return Number(group) === this.group && state !== 'Z' && (!name || name === own);
      } catch {
        // This entry of /proc isn't a process, or the process has just ended.
        return false;
      }
    });
  }

  /** Kills the whole group with SIGKILL, as a system does that runs out of memory. */
  kill(): void {
    try {
      process.kill(-Number(this.group), 'SIGKILL');
    } catch {
      // The group has already ended.
    }
  }

  async end(): Promise<void> {
    this.kill();
    while (this.listProcesses().length > 0) await sleep(10);
  }

  /**
   * Kills the group's processes with this name and waits until they have ended. The browser may start new ones
   * immediately.
   */
  async killByName(name: string): Promise<void> {
    const doomed = this.listProcesses(name);
    if (doomed.length === 0) throw new Error(`There is no ${name}`);
    for (const id of doomed) process.kill(Number(id), 'SIGKILL');
    while (this.listProcesses(name).some((id) => doomed.includes(id))) await sleep(10);
  }
}
