/** Finds labels and figures that don't fit, and texts that aren't translated. All functions here run in the page. */
import type { Namespace } from '../../src/foundation/qz';

declare const QZ: Required<Namespace>;

/** Finds labels of tabs, buttons and chips that are cut off, or broken within a word without a hyphen. */
export function findSpoiltLabels(): string[] {
  const { dict, lang } = QZ.i18n;
  const own = new Set(lang === 'ru' ? Object.keys(dict['en'] ?? {}) : Object.values(dict[lang] ?? {}));
  const range = new Range();

  function isCut(text: Text, control: Element): boolean {
    range.selectNode(text);
    const words = range.getBoundingClientRect();
    for (let box: Element | null = text.parentElement; box && control.contains(box); box = box.parentElement) {
      if (box !== control && getComputedStyle(box).overflow === 'visible') continue;
      const { left, right, width, bottom } = box.getBoundingClientRect();
      // An element of one pixel holds text for screen readers.
      if (width <= 1) return false;
      if (words.right > right + 1 || words.left < left - 1 || words.bottom > bottom + 6) return true;
    }
    return false;
  }

  /**
   * Whether a word continues on the next line without a hyphen. Chinese characters are skipped, because a line may end
   * after any of them.
   */
  function isBroken(text: Text): boolean {
    return [...text.data.matchAll(/[^\P{L}\p{sc=Han}]+/gu)].some(({ 0: word, index }) => {
      range.setStart(text, index);
      range.setEnd(text, index + word.length);
      const [first, ...others] = range.getClientRects();
      // After a soft hyphen, the rectangle of the rest begins with the hyphen on the line before.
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
      // In rows of lists and tables, long names are meant to be shortened with "…" to leave space for the figures.
      if (holder.matches('.ell') && control.matches('.row, li > *, td > *')) continue;
      const fault = (isCut(text, control) && 'cut') || (isBroken(text) && 'broken');
      if (fault) faults.add(`"${label}" is ${fault} in ${control.outerHTML.slice(0, 100)}`);
    }
  }
  return [...faults];
}

/** Finds figures that are cut off or end in "…", because a part of an amount looks like a complete one. */
export function findCutFigures(): string[] {
  const range = new Range();
  function isCut(figure: Element): boolean {
    range.selectNodeContents(figure);
    // The browser adds "…" if the text is only half a pixel too wide.
    return range.getBoundingClientRect().right > figure.getBoundingClientRect().right + 0.25;
  }
  return [...document.querySelectorAll('.num, .fig, .held-row > .ell, .field-l > label')]
    .filter((one) => getComputedStyle(one).overflowX !== 'visible' && /\d/.test(one.textContent))
    .filter((one) => one.checkVisibility() && isCut(one))
    .map(({ textContent, className }) => `"${textContent}" is cut (${className})`);
}

/** Finds the app's Russian and English phrases on the screen that don't belong to the current language. */
export function findUntranslated(): string[] {
  // These English phrases are allowed in every language: a coin's name, and timeframes, which few languages translate.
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
