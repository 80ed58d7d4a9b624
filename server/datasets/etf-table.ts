/** Parses the table of the Bitcoin funds' daily flows from a web page. Amounts are in millions of dollars. */
import { parseNumber } from '../../src/market/exchanges/adapters/adapter';
import { DataSourceReadError, requireNonEmptyRows } from '../dataset-cache/data-source-reader';

export interface FundFlows {
  total: number | null;
  /**
   * The money that flowed into each fund, in millions of dollars, by the fund's ticker. Funds that haven't reported are
   * missing.
   */
  funds: ReadonlyMap<string, number>;
}

export type EtfFlowDay = readonly [day: string, flows: FundFlows];

export interface EtfFlowTable {
  funds: string[];
  days: EtfFlowDay[];
  sinceLaunch: FundFlows | undefined;
}

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const TICKER = /^[A-Z]{2,6}$/;

function parseCells(row: string): string[] {
  return row
    .split(/<t[hd]\b[^<>]*>/i)
    .slice(1)
    .map((cell) => cell.replaceAll(/<[^<>]*>|&nbsp;|\*/g, '').trim());
}

/** Parses an amount. "(27,944)" is −27944, and "-" means that it isn't reported yet. */
function parseAmount(cell = ''): number | null {
  return parseNumber(cell.replaceAll(',', '').replace(/^\((.*)\)$/, '-$1'));
}

/** Converts a date such as "01 Oct 2026" to "2026-10-01". Returns null for any other text. */
function parseDay(cell = ''): string | null {
  const [, day = '', name = '', year] = /^(\d\d?) (\w{3}) (\d{4})$/.exec(cell) ?? [];
  const month = MONTHS.indexOf(name) + 1;
  return month ? `${year}-${String(month).padStart(2, '0')}-${day.padStart(2, '0')}` : null;
}

export function parseEtfFlowTable(page: Buffer): EtfFlowTable {
  const table = /<table\b[^<>]*class="etf"[^]*?<\/table>/i.exec(page.toString())?.[0] ?? '';
  const rows = table.split(/<tr\b/i).map(parseCells);
  // The table's header is read to find the fund of each column, because new funds are added over time. The first column
  // is the day, the last one the total.
  const headerCells = rows.find((cells) => cells.length > 2 && cells.slice(1, -1).every((cell) => TICKER.test(cell)));
  if (!headerCells) throw new DataSourceReadError('нет таблицы');
  const funds = headerCells.slice(1, -1);
  const parseFlows = (cells: readonly string[]): FundFlows => ({
    total: parseAmount(cells.at(-1)),
    funds: new Map(
      funds.flatMap((fund, column) => {
        const flow = parseAmount(cells[column + 1]);
        return flow === null ? [] : [[fund, flow]];
      }),
    ),
  });

  const completeRows = rows.filter((cells) => cells.length === headerCells.length);
  const days = completeRows.flatMap((cells): EtfFlowDay[] => {
    const day = parseDay(cells[0]);
    const flows = parseFlows(cells);
    // The row of a holiday has no amounts.
    return day && flows.funds.size > 0 ? [[day, flows]] : [];
  });
  const totalRow = completeRows.find(([label]) => label === 'Total');
  return { funds, days: requireNonEmptyRows(days), sinceLaunch: totalRow && parseFlows(totalRow) };
}
