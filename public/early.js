// Runs before the first paint.

// Sets the theme at once, so that the page doesn't first appear in another one.
try {
  const { dataset } = document.documentElement;
  dataset.skin = localStorage.getItem('qz-skin') || 'spb';
  dataset.theme = localStorage.getItem('qz-look') || 'dark';
} catch {
  // If local storage is blocked, the app sets both a moment later.
}

// A browser without this function is older than Chrome 140, Safari 18.2 or Firefox 133, and may lack more functions.
// A script added by `document.write` runs before the app.
if (!Uint8Array.fromBase64) document.write('<script src="older.js"></script>');

// Safari on an iPhone zooms in on every input field with text under 16 px, and doesn't zoom out again. This turns that off;
// users can still zoom with their fingers.
if (CSS.supports('-webkit-touch-callout', 'none'))
  document.querySelector('meta[name="viewport"]').content += ', maximum-scale=1';

// What to do with an image that fails to load, by its attribute "data-err". The page's security policy forbids handlers in
// the markup.
{
  const errorHandlers = new Map([
    ['remove', (image) => image.remove()],
    [
      'hide',
      (image) => {
        image.style.visibility = 'hidden';
      },
    ],
    ['parent', (image) => image.parentElement?.remove()],
    ['logo', (image) => globalThis.QZ?.logos?.err(image)],
    ['liq', (image) => globalThis.QZ?.liq?.iconMiss(image)],
  ]);
  document.addEventListener(
    'error',
    ({ target }) => {
      if (target instanceof HTMLImageElement) errorHandlers.get(target.dataset.err)?.(target);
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
