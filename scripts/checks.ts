/**
 * Runs the checks of `npm test`: first most of them at the same time, then the browser tests. Prints the output of
 * those that fail.
 */
import { spawn } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { findChromium, installChromium } from './chromium';
import { PROGRESS_MARK } from './progress';

/** The checks that run at the same time. Each is the name of a script in `package.json`. */
const PARALLEL_CHECKS = ['types', 'lint', 'formatted', 'layers', 'phrases', 'unused', 'unit'];
const BROWSER_CHECK = 'browser';
const TEST_CHECKS = ['unit', 'browser'];

const count = { passed: 0, failed: 0 };
const failedChecks: string[] = [];

/**
 * Runs a shell command, and returns its output and whether it succeeded. Lines about its progress are printed
 * immediately instead.
 */
function run(name: string, command: string): Promise<{ ok: boolean; output: string }> {
  return new Promise((done) => {
    const child = spawn(command, { shell: true, stdio: ['ignore', 'pipe', 'pipe'] });
    const output: string[] = [];
    for (const stream of [child.stdout, child.stderr])
      createInterface(stream).on('line', (line) => {
        if (line.startsWith(PROGRESS_MARK)) console.log(`${PROGRESS_MARK}${name}: ${line.slice(PROGRESS_MARK.length)}`);
        else output.push(line);
      });
    child.on('error', (error) => done({ ok: false, output: String(error) }));
    child.on('close', (code) => done({ ok: code === 0, output: output.join('\n') }));
  });
}

/**
 * Returns how many tests have passed and failed according to the report file. A check without such a file counts as one
 * test.
 */
function readTestCount(report: string, ok: boolean): { passed: number; failed: number } {
  try {
    const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(readFileSync(report, 'utf8')) as Record<
      string,
      number
    >;
    return { passed: passed ?? 0, failed: Math.max(failed ?? 0, ok ? 0 : 1) };
  } catch {
    return ok ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 };
  }
}

async function runCheck(name: string): Promise<void> {
  const began = performance.now();
  const report = `.cache/${name}.json`;
  rmSync(report, { force: true });
  const counted = TEST_CHECKS.includes(name);
  const reporters = `--reporter=default --reporter=./scripts/progress.ts --reporter=json --outputFile.json=${report}`;
  const { ok, output } = await run(name, `npm run -s ${name}${counted ? ` -- ${reporters}` : ''}`);
  const { passed, failed } = readTestCount(report, ok);
  count.passed += passed;
  count.failed += failed;
  const seconds = ((performance.now() - began) / 1000).toFixed(1);
  console.log(`${ok ? '✓' : '✗'} ${name}${counted ? `: ${passed} tests passed` : ''} (${seconds} s)`);
  if (ok) return;
  failedChecks.push(name);
  console.log(output);
}

if (!findChromium()) installChromium();
console.log(`Checking ${PARALLEL_CHECKS.join(', ')}, and then what people do in a browser…`);
await Promise.all(PARALLEL_CHECKS.map(runCheck));
await runCheck(BROWSER_CHECK);

console.log(failedChecks.length > 0 ? `\nFailed: ${failedChecks.join(', ')}` : '\nAll is well.');
console.log(`${count.passed} passed, ${count.failed} failed`);
process.exitCode = failedChecks.length > 0 ? 1 : 0;
