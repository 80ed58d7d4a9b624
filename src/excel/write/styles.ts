/*
 * Collects the styles of a workbook's cells while the cells are set, and writes them as the
 * workbook's style sheet. A style object is looked up by identity if it is frozen, otherwise by
 * its JSON text. Only an unknown style is split into a number format, font, fill and border, which
 * are kept in lists without duplicates. Its record refers to them by position, and the record's
 * own position is the number that a cell stores. Lists may therefore only grow at the end, and
 * `xml` must be called after the last cell is set.
 */
import { UniqueStringList } from './indexed-strings';
import { XML_NAMESPACES, ensureHexColor, XmlFragment, xml } from './xml';

/** The appearance of a cell. Colours are given as "RRGGBB". */
export interface CellStyle {
  /** The number format, such as "0.00". */
  fmt?: string;
  bold?: boolean;
  italic?: boolean;
  size?: number;
  color?: string;
  fill?: string;
  align?: string;
  valign?: string;
  wrap?: boolean;
  border?: boolean;
  /**
   * Has an effect only if `border` is set.
   */
  borderColor?: string;
}

/**
 * The file format predefines these ids, so such codes need no `numFmt` element. Other codes are
 * numbered from 164 in the order of their first use.
 */
const BUILT_IN_FORMATS = new Map([
  ['General', 0],
  ['0', 1],
  ['0.00', 2],
  ['#,##0', 3],
  ['#,##0.00', 4],
  ['0%', 9],
  ['0.00%', 10],
]);
const FIRST_CUSTOM_FORMAT = 164;

function buildFontXml({ bold, italic, size = 11, color }: CellStyle): string {
  return xml`<font>${bold && xml`<b/>`}${italic && xml`<i/>`}<sz val="${size}"/><color rgb="FF${ensureHexColor(color, '1B2A41')}"/>
    <name val="Calibri"/><family val="2"/><scheme val="minor"/></font>`.text;
}

function buildFillXml(style: CellStyle): string {
  const color = ensureHexColor(style.fill, '');
  if (!color) return '<fill><patternFill patternType="none"/></fill>';
  return xml`<fill><patternFill patternType="solid"><fgColor rgb="FF${color}"/><bgColor indexed="64"/></patternFill></fill>`
    .text;
}

function buildBorderXml(style: CellStyle): string {
  const color = ensureHexColor(style.borderColor, 'C9D3E6');
  const sides = ['left', 'right', 'top', 'bottom'].map((side) =>
    style.border ? xml`<${side} style="thin"><color rgb="FF${color}"/></${side}>` : xml`<${side}/>`,
  );
  return xml`<border>${sides}<diagonal/></border>`.text;
}

/**
 * Text is centred vertically by default, but only if `align` or `wrap` is set. Without any of the
 * three fields there is no element, and Excel's own default applies.
 */
function buildAlignmentXml({ align, valign, wrap }: CellStyle): XmlFragment | null {
  if (!align && !valign && !wrap) return null;
  const horizontal = align && xml` horizontal="${align}"`;
  return xml`<alignment${horizontal} vertical="${valign || 'center'}"${wrap && xml` wrapText="1"`}/>`;
}

/**
 * The elements are finished XML. Without the `XmlFragment` the template would escape them as text.
 */
function buildCountedElement(name: string, elements: readonly string[]): XmlFragment {
  return xml`<${name} count="${elements.length}">${new XmlFragment(elements.join(''))}</${name}>`;
}

/** The different cell styles of a workbook. Cells refer to a style by its number. */
export class CellStyles {
  /**
   * The default font must come first, because the first record in `#formats` refers to font 0. The
   * same holds for fills and borders.
   */
  readonly #fonts = new UniqueStringList(buildFontXml({}));
  /** The different fills of cells. The first two are reserved by the standard. */
  readonly #fills = new UniqueStringList(buildFillXml({}), '<fill><patternFill patternType="gray125"/></fill>');
  readonly #borders = new UniqueStringList(buildBorderXml({}));
  readonly #codes = new UniqueStringList();
  /**
   * Record 0 is for cells without a style, so the first style that is added gets number 1.
   */
  readonly #formats = ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>'];
  readonly #known = new Map<string, number>();
  /**
   * The style numbers of frozen style objects. A frozen object can't change, so its number is looked up without
   * comparing its fields again.
   */
  readonly #frozen = new WeakMap<CellStyle, number>();

  /** Returns the number of a style and adds the style if it is new. */
  index(style?: CellStyle | null): number {
    return style ? (this.#frozen.get(style) ?? this.#lookUp(style)) : 0;
  }

  #lookUp(style: CellStyle): number {
    // The order of the fields counts: `{bold, wrap}` and `{wrap, bold}` get two records, which
    // share their font, fill and border.
    const key = JSON.stringify(style);
    let index = this.#known.get(key);
    if (index === undefined) this.#known.set(key, (index = this.#formats.push(this.#format(style).text) - 1));
    if (Object.isFrozen(style)) this.#frozen.set(style, index);
    return index;
  }

  #format(style: CellStyle): XmlFragment {
    const code = style.fmt || 'General';
    // "General" has the id 0, which `??` keeps. Only codes that aren't built in reach `getIndex`
    // and so enter `#codes`.
    const ids = {
      NumberFormat: BUILT_IN_FORMATS.get(code) ?? FIRST_CUSTOM_FORMAT + this.#codes.getIndex(code),
      Font: this.#fonts.getIndex(buildFontXml(style)),
      Fill: this.#fills.getIndex(buildFillXml(style)),
      Border: this.#borders.getIndex(buildBorderXml(style)),
    };
    const aligned = buildAlignmentXml(style);
    // The keys complete the attribute names, such as `applyFont`. Id 0 is the default and gets no
    // attribute.
    const applied = Object.entries({ ...ids, Alignment: aligned }).map(([what, on]) =>
      on ? xml` apply${what}="1"` : null,
    );
    return xml`<xf numFmtId="${ids.NumberFormat}" fontId="${ids.Font}" fillId="${ids.Fill}" borderId="${ids.Border}"
      xfId="0"${applied}>${aligned}</xf>`;
  }

  xml(): XmlFragment {
    const codes = this.#codes
      .list()
      .map((code, i) => xml`<numFmt numFmtId="${FIRST_CUSTOM_FORMAT + i}" formatCode="${code}"/>`.text);
    return xml`<styleSheet xmlns="${XML_NAMESPACES.sheet}">
      ${codes.length > 0 && buildCountedElement('numFmts', codes)}
      ${buildCountedElement('fonts', this.#fonts.list())}
      ${buildCountedElement('fills', this.#fills.list())}
      ${buildCountedElement('borders', this.#borders.list())}
      <cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>
      ${buildCountedElement('cellXfs', this.#formats)}
      <cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>
      <dxfs count="0"/>
      <tableStyles count="0" defaultTableStyle="TableStyleMedium2" defaultPivotStyle="PivotStyleLight16"/>
    </styleSheet>`;
  }
}
