/**
 * Finds links of the form "[text](address)" in linear time. A regular expression would take quadratic time for a line
 * with many opening brackets.
 */

/**
 * A link's positions in the line: `from` is its first character, `middle` its "]", and `to` the position after its ")".
 */
export interface LinkMatch {
  from: number;
  middle: number;
  to: number;
}

/**
 * Returns a function that finds the position of the next match at or after `from`, or the text's length if there is
 * none. No call may pass a lower `from` than the one before, so that every character is read only once.
 */
function createForwardSearch(text: string, pattern: RegExp): (from: number) => number {
  let found = -1;
  return (from) => {
    if (found < from) {
      pattern.lastIndex = from;
      found = pattern.exec(text)?.index ?? text.length;
    }
    return found;
  };
}

export function findMarkdownLinks(
  line: string,
  linkStart: string,
  isAccepted: (found: LinkMatch) => boolean,
): LinkMatch[] {
  const all: LinkMatch[] = [];
  const textEnd = createForwardSearch(line, /]/g);
  const addressEnd = createForwardSearch(line, /[)\s]/g);
  for (let from = line.indexOf(linkStart); from >= 0;) {
    const middle = textEnd(from);
    const end = line[middle + 1] === '(' ? addressEnd(middle + 2) : -1;
    const found = { from, middle, to: end + 1 };
    const whole = line[end] === ')' && end > middle + 2 && isAccepted(found);
    if (whole) all.push(found);
    from = line.indexOf(linkStart, whole ? found.to : middle);
  }
  return all;
}
