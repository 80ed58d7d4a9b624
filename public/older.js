// Adds functions that older browsers lack. early.js loads this file only where they may be missing.

// These array methods exist since Chrome 110. Chrome 109 is the last version for Windows 7 and 8.
for (const { prototype } of [Array, Object.getPrototypeOf(Uint8Array)]) {
  for (const [name, original] of Object.entries({ toReversed: 'reverse', toSorted: 'sort', toSpliced: 'splice' })) {
    if (name in prototype || !(original in prototype)) continue;
    const value = function (...given) {
      const copy = this.slice();
      copy[original](...given);
      return copy;
    };
    Object.defineProperty(prototype, name, { value, writable: true, configurable: true });
  }
}

// Exists since Chrome 120 and Safari 17.
URL.canParse ??= (...address) => {
  try {
    return Boolean(new URL(...address));
  } catch {
    return false;
  }
};

// Exists since Safari 17.4.
Element.prototype.checkVisibility ??= function () {
  return this.getClientRects().length > 0;
};

// Before Chrome 119 the browser only asks whether to leave the page if the event's `returnValue` is set, too.
BeforeUnloadEvent.prototype.preventDefault = function () {
  this.returnValue = 'ask';
  Event.prototype.preventDefault.call(this);
};

// Before Chrome 111 there is no `color-mix()`. It is replaced by the colour with the larger share.
const COLOR = String.raw`((?:[^(),]|\((?:[^()]|\([^()]*\))*\))+?)(?: (\d+)%)?`;
const MIXTURE = new RegExp(String.raw`color-mix\(in \w+, ?${COLOR}, ?${COLOR}\)`, 'g');
const pickLargerShare = (_, first, share, second, rest = 100 - (share ?? 50)) => (rest > 50 ? second : first);

function replaceMixtures({ cssRules, style }) {
  for (const rule of cssRules ?? []) replaceMixtures(rule);
  if (style?.cssText.includes('color-mix(')) style.cssText = style.cssText.replace(MIXTURE, pickLargerShare);
}

// All digits should have the same width, which the font face in src/styles/fonts.css asks for. Chrome only applies that since
// version 140, so two digits are measured once the font is loaded. If they differ, a style asks for equal digits in all texts.
async function ensureEqualDigits() {
  const context = document.createElement('canvas').getContext('2d');
  context.font = '600 16px "Inter Figures"';
  await document.fonts.load(context.font, '18');
  if (context.measureText('1').width !== context.measureText('8').width)
    document.documentElement.dataset.figures = 'by-text';
}

// At this moment the style sheets are loaded and the first screen isn't drawn yet.
addEventListener('DOMContentLoaded', () => {
  ensureEqualDigits().catch(() => {});
  if (!CSS.supports('color', 'color-mix(in srgb, red, red)'))
    for (const sheet of document.styleSheets) replaceMixtures(sheet);
});
