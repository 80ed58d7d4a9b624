/** Finds "[text](address)" in one pass. A regular expression would begin anew at every "[" of a line full of them. */

/** Places in the line: of the opener, of "]", and after ")". */
export interface BracketMatch {
  from: number;
  middle: number;
  to: number;
}

/** The next place of a sign, or the end of the text. Asked for rising places, it reads no character twice. */
function seeker(text: string, sign: RegExp): (from: number) => number {
  let found = -1;
  return (from) => {
    if (found < from) {
      sign.lastIndex = from;
      found = sign.exec(text)?.index ?? text.length;
    }
    return found;
  };
}

export function findBrackets(line: string, opener: string, fits: (found: BracketMatch) => boolean): BracketMatch[] {
  const all: BracketMatch[] = [];
  const textEnd = seeker(line, /]/g);
  const addressEnd = seeker(line, /[)\s]/g);
  for (let from = line.indexOf(opener); from >= 0;) {
    const middle = textEnd(from);
    const end = line[middle + 1] === '(' ? addressEnd(middle + 2) : -1;
    const found = { from, middle, to: end + 1 };
    const whole = line[end] === ')' && end > middle + 2 && fits(found);
    if (whole) all.push(found);
    from = line.indexOf(opener, whole ? found.to : middle);
  }
  return all;
}
