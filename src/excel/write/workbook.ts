import type { Bytes } from '../../foundation/storage/files';
import { Writer } from '../zip/writer';
import { idxToCol } from '../read/references';
import { chartXml } from './chart';
import { drawingXml } from './drawing';
import { Numbered } from './numbered';
import { appXml, contentTypesXml, coreXml, linksXml, type Named, stringsXml, workbookXml } from './package';
import { quoteSheet } from './references';
import { Sheet } from './sheet';
import { pagesAcross, sheetPartBytes } from './sheet-part';
import { Styles } from './styles';
import { part, type Xml } from './xml';

type Add = (path: string, content: Xml) => void;

const WORKBOOK: Named = ['workbook', 'xl/workbook.xml'];
const STYLES: Named = ['styles', 'xl/styles.xml'];
const STRINGS: Named = ['strings', 'xl/sharedStrings.xml'];
const CORE: Named = ['core', 'docProps/core.xml'];
const APP: Named = ['app', 'docProps/app.xml'];

const sheetPart = (i: number): Named => ['sheet', `xl/worksheets/sheet${i + 1}.xml`];
/** A part as the workbook's own part names it, and as a part in a folder beside its own does. */
const fromWorkbook = ([kind, path]: Named): Named => [kind, path.replace('xl/', '')];
const fromBeside = ([kind, path]: Named): Named => [kind, path.replace('xl/', '../')];
const linksOf = ([, path]: Named): string => path.replace(/[^/]+$/, '_rels/$&.rels');

/** Adds the charts of all sheets, numbered through the workbook. Answers every sheet's part, each followed by these. */
function addCharts(sheets: readonly Sheet[], add: Add): Named[] {
  let drawings = 0;
  let charts = 0;
  return sheets.flatMap((sheet, i) => {
    if (sheet.charts.length === 0) return [sheetPart(i)];
    const drawing: Named = ['drawing', `xl/drawings/drawing${++drawings}.xml`];
    add(linksOf(sheetPart(i)), linksXml([fromBeside(drawing)]));
    const drawn = sheet.charts.map((chart): Named => {
      const path = `xl/charts/chart${++charts}.xml`;
      add(path, chartXml(chart));
      return ['chart', path];
    });
    add(drawing[1], drawingXml(sheet.charts));
    add(linksOf(drawing), linksXml(drawn.map(fromBeside)));
    return [sheetPart(i), drawing, ...drawn];
  });
}

/** What stays in place on the screen is repeated on paper: the columns only where pages lie beside each other. */
function printedHead(sheet: Sheet): string | null {
  const { r = 0, c = 0 } = sheet.freeze ?? {};
  const of = quoteSheet(sheet.name);
  const columns = c > 0 && pagesAcross(sheet) > 1 && `${of}!$A:$${idxToCol(c - 1)}`;
  return [columns, r > 0 && `${of}!$1:$${r}`].filter(Boolean).join(',') || null;
}

/** A workbook being written: sheets and cells are added in any order, and `build` gives the file. */
export class Workbook {
  readonly sheets: Sheet[] = [];
  readonly styles = new Styles();
  readonly #strings = new Numbered();

  /** The caller sees to it that names differ and hold none of []:*?/\ */
  sheet(name: string): Sheet {
    const sheet = new Sheet(name, this.styles);
    this.sheets.push(sheet);
    return sheet;
  }

  /** The number by which cells name a text. */
  str(text: string): number {
    return this.#strings.of(text);
  }

  build(): Bytes {
    return this.#archive().finish();
  }

  /** The same, compressed. */
  buildAsync(): Promise<Bytes> {
    return this.#archive().finishAsync();
  }

  #archive(): Writer {
    const archive = new Writer();
    const add: Add = (path, content) => archive.add(path, part(content));
    const { sheets } = this;
    const ofSheets = addCharts(sheets, add);
    add('[Content_Types].xml', contentTypesXml([WORKBOOK, STYLES, STRINGS, CORE, APP, ...ofSheets]));
    add('_rels/.rels', linksXml([WORKBOOK, CORE, APP]));
    add(CORE[1], coreXml(new Date()));
    add(APP[1], appXml());
    add(
      WORKBOOK[1],
      workbookXml(
        sheets.map(({ name }) => name),
        sheets.map(printedHead),
      ),
    );
    add(linksOf(WORKBOOK), linksXml([...sheets.map((_, i) => sheetPart(i)), STYLES, STRINGS].map(fromWorkbook)));
    const stringIndex = this.str.bind(this);
    for (const [i, sheet] of sheets.entries())
      archive.add(sheetPart(i)[1], sheetPartBytes(sheet, i === 0, stringIndex));
    add(STYLES[1], this.styles.xml());
    // Last: the sheets have named all their texts by now.
    add(STRINGS[1], stringsXml(this.#strings.all()));
    return archive;
  }
}
