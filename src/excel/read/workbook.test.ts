import { describe, expect, it } from 'vitest';
import { createTestArchive } from '../fixture';
import { ImportMemoryBudget } from '../zip/import-budget';
import { isDateFormat } from './date-styles';
import { parseColumnLetters, getColumnLetters, parseCellReference } from './references';
import type { ImportedSheet } from './sheet';
import { readWorkbook } from './workbook';

const STYLES = `<numFmts><numFmt numFmtId="164" formatCode="[>0]&quot;0&quot;dd.mm"/></numFmts>
  <cellStyleXfs><xf numFmtId="14"/></cellStyleXfs>
  <cellXfs><xf numFmtId="0"/><xf numFmtId="14"><alignment/></xf><xf numFmtId="164"/></cellXfs>`;
const STRINGS = `<sst><si/><si><r><t>Би</t></r><r><t xml:space="preserve">ржа &amp; </t></r><rPh><t>x</t></rPh></si></sst>`;

function fileOf(sheet: string, settings = ''): Uint8Array {
  return createTestArchive({
    'xl/workbook.xml': `${settings}<sheets><sheet name="a" r:id="r1"/></sheets>`,
    'xl/_rels/workbook.xml.rels': '<Relationship Id="r1" Target="worksheets/a.xml"/>',
    'xl/styles.xml': STYLES,
    'xl/sharedStrings.xml': STRINGS,
    'xl/worksheets/a.xml': sheet,
  }).finish();
}

function sheetOf(cells: string, settings = ''): ImportedSheet | undefined {
  return readWorkbook(fileOf(`<sheetData><row>${cells}</row></sheetData>`, settings)).sheets[0];
}

describe('reading a cell', () => {
  it.each([
    ['<c><v>25569</v></c>', { v: 25_569, t: 'n' }],
    ['<c s="1"><v>25569.75</v></c>', { v: '1970-01-01', t: 'd' }],
    ['<c s="2"><v>20000.5</v></c>', { v: '1954-10-03', t: 'd' }],
    ['<c s="1"><v>80000</v></c>', { v: 80_000, t: 'n' }],
    ['<c s="1"><v>0.5</v></c>', { v: 0.5, t: 'n' }],
    ['<c t="d"><v>2024-03-01T10:00:00Z</v></c>', { v: '2024-03-01', t: 'd' }],
    ['<c t="s"><v>1</v></c>', { v: 'Биржа & ', t: 's' }],
    ['<c t="s"><v>7</v></c>', undefined],
    ['<c s="1"/>', undefined],
    ['<c t="b"/>', { v: false, t: 'b' }],
    ['<c t="e"><v>#DIV/0!</v></c>', { v: '#DIV/0!', t: 'e' }],
    ['<c t="str"><f>A1&amp;"x"</f><v>1x</v></c>', { v: '1x', t: 'str', f: 'A1&"x"' }],
    ['<c><f>1+1</f></c>', { v: null, t: 'n', f: '1+1' }],
    ['<c><f t="shared" si="0"/><v>2</v></c>', { v: 2, t: 'n' }],
    [
      '<c t="inlineStr"><is><t>&#1071;&#x1F600;&#1114112;&nbsp;</t></is></c>',
      { v: 'Я😀&#1114112;&nbsp;', t: 'inlineStr' },
    ],
    ['<c t="inlineStr"><is><t>a_x000A_b_x005F_x0041_</t></is></c>', { v: 'a\nb_x0041_', t: 'inlineStr' }],
  ])('%s', (xml, cell) => expect(sheetOf(xml)?.rows.get(0)?.get(0)).toEqual(cell));

  it('counts dates from 1904 when the workbook says so', () => {
    const days = ['1', 'true', 'false'].map((on) =>
      sheetOf('<c s="1"><v>43890</v></c>', `<workbookPr date1904="${on}"/>`)?.cell('A1'),
    );
    expect(days).toEqual(['2024-03-01', '2024-03-01', '2020-02-29']);
  });

  it('places a cell without a reference after the previous one, and skips a cell with an impossible reference', () => {
    const places = ['r="B2"', '', 'r="$A$1"', '', 'r="XFE1"', 'r="A1048577"', 'r="A0"'];
    const sheet = sheetOf(places.map((place, i) => `<c ${place}><v>${i}</v></c>`).join(''));
    expect(['B2', 'C2', 'D2'].map((place) => sheet?.cell(place))).toEqual([0, 1, 3]);
    expect(sheet).toMatchObject({ maxRow: 1, maxCol: 3, rows: { size: 1 } });
  });
});

it('formats of dates are distinguished from formats of numbers', () => {
  const dates = ['dd.mm.yyyy', 'dd\\.mm\\.yyyy', '[h]:mm', '[$-419]mmmm'];
  const numbers = ['', 'General', '0.00%', '[Red]0.00', '#,##0 "days"', '"days"', '\\d'];
  expect([...dates, ...numbers].filter(isDateFormat)).toEqual(dates);
});

it('column letters are converted to indexes and back, and cell references are split', () => {
  const columns = { A: 0, Z: 25, AA: 26, ZZ: 701, AAA: 702, XFD: 16_383 };
  expect(Object.keys(columns).map(parseColumnLetters)).toEqual(Object.values(columns));
  expect(Object.values(columns).map(getColumnLetters)).toEqual(Object.keys(columns));
  expect(['B3', 'b3', 'A1:B2'].map(parseCellReference)).toEqual([{ r: 2, c: 1 }, null, null]);
});

describe('reading a workbook', () => {
  it('finds the sheets whose files exist in the archive, whatever their names', () => {
    const { sheets, byName } = readWorkbook(
      createTestArchive({
        'xl/workbook.xml': `<sheet name="a &amp; b>c" state="hidden" r:id="1"/><sheet name="lost" r:id="2"/>
          <sheet name="unlinked" r:id="9"/><sheet sheetId="2" name="__proto__" id="3"/>`,
        'xl/_rels/workbook.xml.rels': `<Relationship Target="/one.xml" Id="1"/><Relationship Id="2" Target="no.xml"/>
          <Relationship Id="3" Target="./../__proto__"/>`,
        'one.xml': '<sheetData/><c><v>1</v></c><mergeCell ref="A1:B2"/>',
        ['__proto__']: '',
      }).finish(),
    );
    expect(sheets).toMatchObject([
      { name: 'a & b>c', state: 'hidden', merged: ['A1:B2'], maxRow: -1 },
      { name: '__proto__', state: 'visible' },
    ]);
    expect(byName.get('__proto__')).toBe(sheets[1]);
    expect(() => readWorkbook(createTestArchive({ a: '' }).finish())).toThrow('Это не книга Excel (.xlsx)');
  });

  // These files would take minutes to read if the reader searched the rest of the text for each missing end.
  it.each(['<c r="A2"><v>1', '<c r="', '<', '<c><is><rPh>', '&#1'])(
    'is fast although %s is repeated without an end',
    (piece) => {
      const xml = `<sheetData><c r="A1"><v>5</v></c>${piece.repeat(200_000)}`;
      expect(readWorkbook(fileOf(xml)).sheets[0]?.cell('A1')).toBe(5);
    },
  );

  it.each(['<c t="b"/>', '<c/>', '&#1;', '_x0041_'])(
    'fails when many repetitions of %s exceed the memory budget',
    (piece) => {
      const file = fileOf(`<sheetData>${piece.repeat(50_000)}`);
      expect(() => readWorkbook(file, new ImportMemoryBudget(5 * file.length))).toThrow('Файл слишком велик');
    },
  );
});
