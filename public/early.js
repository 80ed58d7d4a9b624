// Runs before the first paint.

// The page never flashes in another skin or look.
try {
  const { dataset } = document.documentElement;
  dataset.skin = localStorage.getItem('qz-skin') || 'spb';
  dataset.theme = localStorage.getItem('qz-look') || 'dark';
} catch {
  // Without local storage the shell sets both a moment later.
}

// Figures are as wide as each other because their faces say so, in src/styles/fonts.css. In a browser that doesn't hear a
// face, all text asks for that.
try {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('@font-face { font-feature-settings: "tnum" }');
  if (!sheet.cssRules[0].style.length) throw new Error('not heard');
} catch {
  document.documentElement.dataset.figures = 'by-text';
}

// What becomes of a picture that doesn't load, by its "data-err". The markup itself carries no handlers.
{
  const failed = new Map([
    ['remove', (picture) => picture.remove()],
    [
      'hide',
      (picture) => {
        picture.style.visibility = 'hidden';
      },
    ],
    ['parent', (picture) => picture.parentElement?.remove()],
    ['logo', (picture) => globalThis.QZ?.logos?.err(picture)],
    ['liq', (picture) => globalThis.QZ?.liq?.iconMiss(picture)],
  ]);
  document.addEventListener(
    'error',
    ({ target }) => {
      if (target instanceof HTMLImageElement) failed.get(target.dataset.err)?.(target);
    },
    true,
  );
  document.addEventListener(
    'load',
    ({ target }) => {
      if (target instanceof HTMLImageElement && target.dataset.load === 'liq') globalThis.QZ?.liq?.iconOk(target);
    },
    true,
  );
}
