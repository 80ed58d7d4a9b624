import type { Bytes } from '../../foundation/storage/file-dialogs';
import { ZipWriter } from '../zip/writer';
import { getColumnLetters } from '../read/references';
import { buildChartXml } from './chart';
import { buildDrawingXml } from './drawing';
import { UniqueStringList } from './indexed-strings';
import {
  buildAppPropertiesXml,
  buildContentTypesXml,
  buildCorePropertiesXml,
  buildRelationshipsXml,
  type PackagePart,
  buildSharedStringsXml,
  buildWorkbookXml,
} from './package-parts';
import { quoteSheetName } from './references';
import { ExportedSheet } from './sheet';
import { countPrintedPagesAcross, encodeSheetXml } from './sheet-part';
import { CellStyles } from './styles';
import { serializeXmlFile, type XmlFragment } from './xml';

type AddPart = (path: string, content: XmlFragment) => void;

const WORKBOOK: PackagePart = ['workbook', 'xl/workbook.xml'];
const STYLES: PackagePart = ['styles', 'xl/styles.xml'];
const STRINGS: PackagePart = ['strings', 'xl/sharedStrings.xml'];
const CORE: PackagePart = ['core', 'docProps/core.xml'];
const APP: PackagePart = ['app', 'docProps/app.xml'];

const getSheetPart = (i: number): PackagePart => ['sheet', `xl/worksheets/sheet${i + 1}.xml`];
/** Returns the file with its path relative to the folder `xl`. */
const toWorkbookTarget = ([kind, path]: PackagePart): PackagePart => [kind, path.replace('xl/', '')];
const toSiblingTarget = ([kind, path]: PackagePart): PackagePart => [kind, path.replace('xl/', '../')];
const getRelationshipsPath = ([, path]: PackagePart): string => path.replace(/[^/]+$/, '_rels/$&.rels');

/**
 * Adds the charts of all sheets to the archive. Returns the files of all sheets, each followed by those of its charts.
 */
function addCharts(sheets: readonly ExportedSheet[], addPart: AddPart): PackagePart[] {
  let drawings = 0;
  let charts = 0;
  return sheets.flatMap((sheet, i) => {
    if (sheet.charts.length === 0) return [getSheetPart(i)];
    const drawing: PackagePart = ['drawing', `xl/drawings/drawing${++drawings}.xml`];
    addPart(getRelationshipsPath(getSheetPart(i)), buildRelationshipsXml([toSiblingTarget(drawing)]));
    const drawn = sheet.charts.map((chart): PackagePart => {
      const path = `xl/charts/chart${++charts}.xml`;
      addPart(path, buildChartXml(chart));
      return ['chart', path];
    });
    addPart(drawing[1], buildDrawingXml(sheet.charts));
    addPart(getRelationshipsPath(drawing), buildRelationshipsXml(drawn.map(toSiblingTarget)));
    return [getSheetPart(i), drawing, ...drawn];
  });
}

/**
 * Returns the rows and columns to repeat on every printed page: those that stay visible on the screen. Columns are
 * repeated only if the sheet is wider than a page.
 */
function getPrintTitles(sheet: ExportedSheet): string | null {
  const { r = 0, c = 0 } = sheet.freeze ?? {};
  const of = quoteSheetName(sheet.name);
  const columns = c > 0 && countPrintedPagesAcross(sheet) > 1 && `${of}!$A:$${getColumnLetters(c - 1)}`;
  return [columns, r > 0 && `${of}!$1:$${r}`].filter(Boolean).join(',') || null;
}

/** A workbook to be written. Sheets and cells can be added in any order before `build` returns the file. */
export class Workbook {
  readonly sheets: ExportedSheet[] = [];
  readonly styles = new CellStyles();
  readonly #strings = new UniqueStringList();

  /** Adds a sheet. Its name can't contain any of []:*?/\ and must differ from the names of the other sheets. */
  sheet(name: string): ExportedSheet {
    const sheet = new ExportedSheet(name, this.styles);
    this.sheets.push(sheet);
    return sheet;
  }

  /** Returns the number by which cells refer to a text. */
  str(text: string): number {
    return this.#strings.getIndex(text);
  }

  /** Returns the workbook as an Excel file without compression. */
  build(): Bytes {
    return this.#archive().finish();
  }

  /** Returns the workbook as a file, which is compressed if the browser supports this. */
  buildAsync(): Promise<Bytes> {
    return this.#archive().finishAsync();
  }

  #archive(): ZipWriter {
    const archive = new ZipWriter();
    const addPart: AddPart = (path, content) => archive.add(path, serializeXmlFile(content));
    const { sheets } = this;
    const sheetParts = addCharts(sheets, addPart);
    addPart('[Content_Types].xml', buildContentTypesXml([WORKBOOK, STYLES, STRINGS, CORE, APP, ...sheetParts]));
    addPart('_rels/.rels', buildRelationshipsXml([WORKBOOK, CORE, APP]));
    addPart(CORE[1], buildCorePropertiesXml(new Date()));
    addPart(APP[1], buildAppPropertiesXml());
    addPart(
      WORKBOOK[1],
      buildWorkbookXml(
        sheets.map(({ name }) => name),
        sheets.map(getPrintTitles),
      ),
    );
    addPart(
      getRelationshipsPath(WORKBOOK),
      buildRelationshipsXml([...sheets.map((_, i) => getSheetPart(i)), STYLES, STRINGS].map(toWorkbookTarget)),
    );
    const getStringIndex = this.str.bind(this);
    for (const [i, sheet] of sheets.entries())
      archive.add(getSheetPart(i)[1], encodeSheetXml(sheet, i === 0, getStringIndex));
    addPart(STYLES[1], this.styles.xml());
    // The texts are written last, because they are collected while the sheets are encoded.
    addPart(STRINGS[1], buildSharedStringsXml(this.#strings.list()));
    return archive;
  }
}
