/** "B3" and its row and column, both counted from 0. */

const BEFORE_A = 64;
const PLAIN = /^([A-Z]+)(\d+)$/;

export function colToIdx(letters: string): number {
  let number = 0;
  for (let i = 0; i < letters.length; i++) number = number * 26 + letters.charCodeAt(i) - BEFORE_A;
  return number - 1;
}

/** Every cell that is written asks for its column's letters. */
const spelt: string[] = [];

export function idxToCol(index: number): string {
  return (spelt[index] ??=
    (index < 26 ? '' : idxToCol(Math.floor(index / 26) - 1)) + String.fromCharCode(BEFORE_A + 1 + (index % 26)));
}

/** Null for anything but capital letters and digits. */
export function splitRef(reference: string): { r: number; c: number } | null {
  const found = PLAIN.exec(reference);
  return found && { r: Number(found[2]) - 1, c: colToIdx(found[1] ?? '') };
}
