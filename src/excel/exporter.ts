/** The open diary as a workbook. */
import { opAmount } from '../app/kit/operations/amounts';
import { pf } from '../app/pf';
import { rangeViews } from '../diary/days/periods';
import { openBook } from '../diary/opening/open';
import type { Day, LiveView } from '../diary/types';
import { QZ } from '../foundation/qz';
import type { Bytes } from '../foundation/storage/files';
import { ex } from '../market/ex';
import { fileName } from './export/file-name';
import type { Journal } from './export/operations';
import { enteredIn, periodOf } from './export/period';
import { journalWorkbook, monthlyWorkbook } from './export/workbook';

interface Options {
  /** Today's figures, when today is to be in it. */
  live?: LiveView | null;
  charts?: boolean;
  /** Compressed, and therefore later. */
  async?: boolean;
}

const journal: Journal = {
  amount: (op) => opAmount(op)?.v,
  exchangeName: (id) => ex.name(id),
  portfolioName: (id) => pf.entry(id)?.name,
};

/** An empty bound is open. */
function build(from: Day | null, to: Day | null, options: Options & { async: true }): Promise<Bytes>;
function build(from?: Day | null, to?: Day | null, options?: Options & { async?: false }): Bytes;
function build(from?: Day | null, to?: Day | null, options: Options = {}): Bytes | Promise<Bytes> {
  const book = openBook();
  const entered = enteredIn(book, from, to);
  const isValued = rangeViews(book, from, to, options.live).length > 0;
  const workbook =
    entered.ops.length > 0 && !isValued
      ? journalWorkbook(entered, journal)
      : monthlyWorkbook(periodOf(book, from, to, options.live), journal, options.charts);
  return options.async ? workbook.buildAsync() : workbook.build();
}

export const exporter = { build, fileName };
QZ.exporter = exporter;
