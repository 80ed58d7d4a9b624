/**
 * A Vitest reporter that prints the progress of a long test run. While the tests run, `npm test` shows only these lines
 * of their output.
 */
import type { Reporter, TestModule, TestSpecification } from 'vitest/node';

/** The beginning of each line about the progress, by which `npm test` recognises these lines. */
export const PROGRESS_MARK = '· ';
const EVERY_MS = 20_000;

export default class ProgressReporter implements Reporter {
  private files = 0;
  private done = 0;
  private failed = 0;
  private readonly running = new Set<string>();
  private timer: ReturnType<typeof setInterval> | undefined;

  private printProgress(): void {
    const [now] = this.running;
    const faults = this.failed > 0 ? `, ${this.failed} failed` : '';
    console.log(`${PROGRESS_MARK}${this.done} of ${this.files} test files done${faults}${now ? `; in ${now}` : ''}`);
  }

  onTestRunStart(files: readonly TestSpecification[]): void {
    this.files = files.length;
    this.timer = setInterval(() => this.printProgress(), EVERY_MS);
  }

  onTestModuleStart({ relativeModuleId }: TestModule): void {
    this.running.add(relativeModuleId);
  }

  onTestModuleEnd(file: TestModule): void {
    this.running.delete(file.relativeModuleId);
    this.done += 1;
    if (file.ok()) return;
    this.failed += 1;
    for (const test of file.children.allTests('failed')) {
      const [why = ''] = test.result().errors?.[0]?.message.split('\n') ?? [];
      console.log(`${PROGRESS_MARK}✗ ${file.relativeModuleId}: ${test.fullName}: ${why}`);
    }
  }

  onTestRunEnd(): void {
    clearInterval(this.timer);
  }
}
