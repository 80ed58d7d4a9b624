import { decodeExcelEscapes, decodeEntities, MAX_CELL_TEXT_LENGTH } from './decode-text';

const [SPACE, QUOTE, SLASH, GREATER] = [0x20, 0x22, 0x2f, 0x3e];
/** The maximum length of a text in the XML, where every character may be encoded as an entity. Longer texts are cut. */
const MAX_ENCODED_TEXT_LENGTH = 10 * MAX_CELL_TEXT_LENGTH;

/**
 * Reads the tags of an XML text one after the other. The search for a tag's end stops at the next "<", so the time
 * grows only linearly with the text's length, even for invalid XML. Anything that isn't a tag is skipped.
 */
export class XmlTagReader {
  /** The name of the current tag: "c" for a start tag, "/c" for an end tag. */
  name = '';
  /** The current tag is self-closing, such as "<c/>". */
  isSelfClosing = false;

  readonly #xml: string;
  #nameEnd = 0;
  #tagEnd = 0;
  #nextTag: number;

  constructor(xml: string) {
    this.#xml = xml;
    this.#nextTag = this.#tagAfter(0);
  }

  #tagAfter(from: number): number {
    const at = this.#xml.indexOf('<', from);
    return at < 0 ? this.#xml.length : at;
  }

  /** Moves to the next tag. Returns false at the end of the text. */
  next(): boolean {
    const xml = this.#xml;
    while (this.#nextTag < xml.length) {
      const start = this.#nextTag + 1;
      const limit = (this.#nextTag = this.#tagAfter(start));
      let nameEnd = 0;
      let quoted = false;
      for (let at = start + 1; at < limit; at++) {
        const code = xml.charCodeAt(at);
        if (!nameEnd && (code <= SPACE || code === SLASH || code === GREATER)) nameEnd = at;
        if (code === QUOTE) quoted = !quoted;
        if (code !== GREATER || quoted) continue;
        this.name = xml.slice(start, nameEnd);
        this.isSelfClosing = xml.charCodeAt(at - 1) === SLASH;
        this.#nameEnd = nameEnd;
        this.#tagEnd = at;
        return true;
      }
    }
    return false;
  }

  /** Moves to the next start tag with this name. Returns false if there is none. */
  findTag(name: string): boolean {
    while (this.next()) if (this.name === name) return true;
    return false;
  }

  getAttribute(name: string): string | null {
    const tag = this.#xml.slice(this.#nameEnd, this.#tagEnd);
    for (let equals = tag.indexOf('="'); equals >= 0;) {
      const close = tag.indexOf('"', equals + 2);
      if (close < 0) break;
      if (tag.endsWith(name, equals) && tag.charCodeAt(equals - name.length - 1) <= SPACE) {
        return decodeEntities(tag.slice(equals + 2, Math.min(close, equals + MAX_ENCODED_TEXT_LENGTH)));
      }
      equals = tag.indexOf('="', close);
    }
    return null;
  }

  /** The text between the current tag and the next. */
  readText(): string {
    const start = this.#tagEnd + 1;
    return this.isSelfClosing
      ? ''
      : decodeEntities(this.#xml.slice(start, Math.min(this.#nextTag, start + MAX_ENCODED_TEXT_LENGTH)));
  }

  /**
   * Returns the rich text that begins at the current tag as plain text, without phonetic guides, and moves to its end.
   */
  readRichText(): string {
    if (this.isSelfClosing) return '';
    const end = `/${this.name}`;
    let text = '';
    let phonetic = false;
    while (this.next() && this.name !== end) {
      if (this.name === 'rPh') phonetic = !this.isSelfClosing;
      else if (this.name === '/rPh') phonetic = false;
      else if (this.name === 't' && !phonetic && text.length < MAX_ENCODED_TEXT_LENGTH) text += this.readText();
    }
    return decodeExcelEscapes(text);
  }
}
