// What a browser of the last years lacks. early.js brings this where it may be needed; a new browser never loads it.

// Copies of lists came with Chrome 110. Chrome 109 is the last one on Windows 7 and 8.
for (const { prototype } of [Array, Object.getPrototypeOf(Uint8Array)]) {
  for (const [name, way] of Object.entries({ toReversed: 'reverse', toSorted: 'sort', toSpliced: 'splice' })) {
    if (name in prototype || !(way in prototype)) continue;
    const value = function (...how) {
      const copy = this.slice();
      copy[way](...how);
      return copy;
    };
    Object.defineProperty(prototype, name, { value, writable: true, configurable: true });
  }
}

// Chrome 120, Safari 17
URL.canParse ??= (...address) => {
  try {
    return Boolean(new URL(...address));
  } catch {
    return false;
  }
};

// Safari 17.4
Element.prototype.checkVisibility ??= function () {
  return this.getClientRects().length > 0;
};

// Before Chrome 119 nobody is asked whether to leave, unless the event is given a value, too.
BeforeUnloadEvent.prototype.preventDefault = function () {
  this.returnValue = 'ask';
  Event.prototype.preventDefault.call(this);
};

// Where colours can't be mixed, before Chrome 111, a mixture becomes the colour that is most of it.
const COLOR = String.raw`((?:[^(),]|\((?:[^()]|\([^()]*\))*\))+?)(?: (\d+)%)?`;
const MIXTURE = new RegExp(String.raw`color-mix\(in \w+, ?${COLOR}, ?${COLOR}\)`, 'g');
const unmixed = (_, first, share, second, rest = 100 - (share ?? 50)) => (rest > 50 ? second : first);

function unmix({ cssRules, style }) {
  for (const rule of cssRules ?? []) unmix(rule);
  if (style?.cssText.includes('color-mix(')) style.cssText = style.cssText.replace(MIXTURE, unmixed);
}

// Figures are as wide as each other because their face says so, in src/styles/fonts.css. Chrome understands that long since, and
// heeds it since 140: so the face is measured once it has come. Where it isn't heeded, all text asks for such figures.
async function evenFigures() {
  const pen = document.createElement('canvas').getContext('2d');
  pen.font = '600 16px "Inter Figures"';
  await document.fonts.load(pen.font, '18');
  if (pen.measureText('1').width !== pen.measureText('8').width) document.documentElement.dataset.figures = 'by-text';
}

// The style sheet is there by now, and the first screen isn't.
addEventListener('DOMContentLoaded', () => {
  evenFigures().catch(() => {});
  if (!CSS.supports('color', 'color-mix(in srgb, red, red)')) for (const sheet of document.styleSheets) unmix(sheet);
});
