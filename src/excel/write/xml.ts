/** Builds XML with a template that escapes every inserted text. */
import { MAX_CELL_TEXT_LENGTH } from '../read/decode-text';

/** XML text that is already escaped. */
export class XmlFragment {
  constructor(readonly text: string) {}
}

type XmlValue = XmlFragment | string | number | false | null | undefined | readonly XmlValue[];

const FORBIDDEN = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;
/** The special characters of XML, and texts such as "_x000D_" that a spreadsheet would decode as a character. */
const SPECIAL = /[&<>"]|_(?=x[\da-fA-F]{4}_)/g;
const ESCAPES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  _: '_x005F_',
};

/** Escapes a text for XML, without characters that XML forbids. Cuts the text to Excel's maximum length. */
export function escapeAndTruncateXml(text: string): string {
  return text
    .slice(0, MAX_CELL_TEXT_LENGTH)
    .replace(FORBIDDEN, '')
    .replace(SPECIAL, (sign) => ESCAPES[sign] ?? sign);
}

function serializeValue(value: XmlValue): string {
  if (value instanceof XmlFragment) return value.text;
  if (typeof value === 'string') return escapeAndTruncateXml(value);
  if (typeof value === 'number') return String(value);
  return value ? value.map(serializeValue).join('') : '';
}

const unindented = new WeakMap<TemplateStringsArray, string[]>();

/**
 * Builds XML from a template. Line breaks in the template are removed between tags and replaced by a space inside a
 * tag.
 */
export function xml(pieces: TemplateStringsArray, ...values: XmlValue[]): XmlFragment {
  const strings =
    unindented.get(pieces) ?? pieces.map((piece) => piece.replace(/\n\s*(?=<|$)/g, '').replace(/\n\s*/g, ' '));
  unindented.set(pieces, strings);
  return new XmlFragment(strings.reduce((text, piece, i) => text + serializeValue(values[i - 1]) + piece));
}

/** Returns the text of an XML file: the XML declaration, followed by the content. */
export function serializeXmlFile({ text }: XmlFragment): string {
  return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${text}`;
}

/** Returns the colour if it is six hexadecimal digits, otherwise the fallback. */
export function ensureHexColor(color: string | null | undefined, fallback: string): string {
  return color && /^[\da-f]{6}$/i.test(color) ? color : fallback;
}

const SCHEMAS = 'http://schemas.openxmlformats.org';
export const XML_NAMESPACES = {
  sheet: `${SCHEMAS}/spreadsheetml/2006/main`,
  office: `${SCHEMAS}/officeDocument/2006`,
  links: `${SCHEMAS}/officeDocument/2006/relationships`,
  package: `${SCHEMAS}/package/2006`,
  drawing: `${SCHEMAS}/drawingml/2006/main`,
  sheetDrawing: `${SCHEMAS}/drawingml/2006/spreadsheetDrawing`,
  chart: `${SCHEMAS}/drawingml/2006/chart`,
};
