/** What a longer or a stranger language may do to a place. Both run in the page. */
import type { Namespace } from '../../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** The app's own words on tabs, buttons and chips that are cut, or broken in the middle without a hyphen. */
export function spoiltLabels(): string[] {
  const { dict, lang } = QZ.i18n;
  const own = new Set(lang === 'ru' ? Object.keys(dict['en'] ?? {}) : Object.values(dict[lang] ?? {}));
  const range = new Range();

  function isCut(text: Text, control: Element): boolean {
    range.selectNode(text);
    const words = range.getBoundingClientRect();
    for (let box: Element | null = text.parentElement; box && control.contains(box); box = box.parentElement) {
      if (box !== control && getComputedStyle(box).overflow === 'visible') continue;
      const { left, right, width, bottom } = box.getBoundingClientRect();
      // A box of one pixel holds a text for screen readers.
      if (width <= 1) return false;
      if (words.right > right + 1 || words.left < left - 1 || words.bottom > bottom + 6) return true;
    }
    return false;
  }

  /** Chinese may break between any two signs. */
  function isBroken(text: Text): boolean {
    return [...text.data.matchAll(/[^\P{L}\p{sc=Han}]+/gu)].some(({ 0: word, index }) => {
      range.setStart(text, index);
      range.setEnd(text, index + word.length);
      const [first, ...others] = range.getClientRects();
      // The piece after a soft hyphen begins with that hyphen, on the line before.
      return text.data[index - 1] !== '\u00ad' && others.some(({ top }) => first && top > first.top + 4);
    });
  }

  const faults = new Set<string>();
  for (const control of document.querySelectorAll('button, [role=tab], [data-nav], .chip')) {
    const texts = document.createTreeWalker(control, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      const label = text.data.trim().replaceAll('\u00ad', '');
      const holder = text.parentElement;
      if (!own.has(label) || !holder?.checkVisibility({ visibilityProperty: true })) continue;
      // In a row of a list or a table the name of a category or a quote gives way to the figures, and ends in "…".
      if (holder.matches('.ell') && control.matches('.row, li > *, td > *')) continue;
      const fault = (isCut(text, control) && 'cut') || (isBroken(text) && 'broken');
      if (fault) faults.add(`"${label}" is ${fault} in ${control.outerHTML.slice(0, 100)}`);
    }
  }
  return [...faults];
}

/** Figures, also in a label, that end in "…" or at an edge: half a sum reads like a whole one. */
export function cutFigures(): string[] {
  const range = new Range();
  function isCut(figure: Element): boolean {
    range.selectNodeContents(figure);
    // Half a pixel too many is enough for the "…".
    return range.getBoundingClientRect().right > figure.getBoundingClientRect().right + 0.25;
  }
  return [...document.querySelectorAll('.num, .fig, .held-row > .ell, .field-l > label')]
    .filter((one) => getComputedStyle(one).overflowX !== 'visible' && /\d/.test(one.textContent))
    .filter((one) => one.checkVisibility() && isCut(one))
    .map(({ textContent, className }) => `"${textContent}" is cut (${className})`);
}

/** Russian phrases and English texts that stand on the screen although the language has words of its own for them. */
export function untranslated(): string[] {
  // The same in every language, although they are phrases too: a coin's name, and the timeframes on their buttons.
  const kept = ['Bitcoin', '1m', '5m', '15m', '1h', '4h'];
  const { dict, lang } = QZ.i18n;
  const words = lang === 'ru' ? Object.keys(dict['en'] ?? {}) : Object.values(dict[lang] ?? {});
  const own = new Set([...words, ...kept]);
  const foreign = new Set(Object.entries(dict['en'] ?? {}).flat());
  const found = new Set<string>();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const shown = text.textContent?.trim() ?? '';
    if (foreign.has(shown) && !own.has(shown) && text.parentElement?.checkVisibility())
      found.add(`"${shown}" isn't translated`);
  }
  return [...found];
}
