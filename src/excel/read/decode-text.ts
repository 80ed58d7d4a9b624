/** Decodes the texts in the XML of a workbook. */

/** Excel's maximum length of a cell's text. Longer texts are cut. */
export const MAX_CELL_TEXT_LENGTH = 32_767;

const NAMED_ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
const ENTITY = /&(?:(amp|lt|gt|quot|apos)|#(\d+|x[\da-fA-F]+));/g;
const LAST_CODE_POINT = 0x10ffff;

export function decodeEntities(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(ENTITY, (written, name: string | undefined, number: string) => {
    if (name) return NAMED_ENTITIES[name] ?? written;
    const code = Number(`0${number}`);
    return code <= LAST_CODE_POINT ? String.fromCodePoint(code) : written;
  });
}

/**
 * Decodes escapes such as "_x000D_", by which spreadsheets write characters that XML can't contain. Cuts the text to
 * Excel's maximum length.
 */
export function decodeExcelEscapes(text: string): string {
  return text
    .replace(/_x([\da-fA-F]{4})_/g, (_, code: string) => String.fromCharCode(parseInt(code, 16)))
    .slice(0, MAX_CELL_TEXT_LENGTH);
}
