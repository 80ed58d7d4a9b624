import { appendFile, mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { DAY } from '../../src/foundation/time/durations';
import { byChunk, periodOf } from '../../src/market/archive/chunks';

type Timed = readonly [t: number, ...rest: unknown[]];

const NAME = /^(\d{8})-(\w+)\.jsonl$/;

/** Nothing for a line that was cut when the machine went down. */
function parsed<Row>(line: string): Row[] {
  try {
    return [JSON.parse(line) as Row];
  } catch {
    return [];
  }
}

/** Lists of rows that begin with their time: a file for each list and UTC day, which goes when it is old. */
export class DayFiles<Row extends Timed> {
  constructor(
    readonly folder: string,
    readonly keepDays: number,
  ) {}

  async add(list: string, rows: readonly Row[]): Promise<void> {
    await mkdir(this.folder, { recursive: true });
    for (const [day, group] of byChunk(rows, '1m')) {
      await appendFile(
        join(this.folder, `${day}-${list}.jsonl`),
        group.map((row) => `${JSON.stringify(row)}\n`).join(''),
      );
    }
    const oldest = Date.now() - this.keepDays * DAY;
    for (const { file, period } of await this.files()) if (period.end <= oldest) await rm(join(this.folder, file));
  }

  /** With from ≤ t ≤ to, in the order in which they came. */
  async read(list: string, from: number, to: number): Promise<Row[]> {
    const wanted = (await this.files()).filter(
      (one) => one.list === list && one.period.end > from && one.period.start <= to,
    );
    const texts = await Promise.all(wanted.map(({ file }) => readFile(join(this.folder, file), 'utf8')));
    return texts.flatMap((text) => text.split('\n').flatMap(parsed<Row>)).filter(([t]) => t >= from && t <= to);
  }

  private async files() {
    const names = await readdir(this.folder).catch(() => []);
    return names.toSorted().flatMap((file) => {
      const [, day, list] = NAME.exec(file) ?? [];
      return day ? [{ file, list, period: periodOf(day) }] : [];
    });
  }
}
