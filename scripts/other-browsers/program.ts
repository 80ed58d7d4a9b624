/** A browser is many processes: they are known, and ended, as the group that they are. Linux tells which there are. */
import { spawn, type SpawnOptions } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

const STAT = /^\d+ \((.*)\) (\S) \d+ (\d+)/;

export class Program {
  private readonly group: number | undefined;

  constructor(command: string, args: readonly string[], options: SpawnOptions) {
    this.group = spawn(command, args, { ...options, detached: true }).pid;
  }

  /** All, or those of this name. */
  private running(name?: string): string[] {
    return readdirSync('/proc').filter((entry) => {
      try {
        const [, own, state, group] = STAT.exec(readFileSync(`/proc/${entry}/stat`, 'utf8')) ?? [];
        return Number(group) === this.group && state !== 'Z' && (!name || name === own);
      } catch {
        // No process, or one that has just ended.
        return false;
      }
    });
  }

  /** Without a word, as a system does that wants its memory. */
  kill(): void {
    try {
      process.kill(-Number(this.group), 'SIGKILL');
    } catch {
      // It has ended by itself.
    }
  }

  async end(): Promise<void> {
    this.kill();
    while (this.running().length > 0) await sleep(10);
  }

  /** A browser may start another one in its place at once. */
  async endPart(name: string): Promise<void> {
    const doomed = this.running(name);
    if (doomed.length === 0) throw new Error(`There is no ${name}`);
    for (const id of doomed) process.kill(Number(id), 'SIGKILL');
    while (this.running(name).some((id) => doomed.includes(id))) await sleep(10);
  }
}
