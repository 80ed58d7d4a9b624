// Runs before the first paint.

// The page never flashes in another skin or look.
try {
  const { dataset } = document.documentElement;
  dataset.skin = localStorage.getItem('qz-skin') || 'spb';
  dataset.theme = localStorage.getItem('qz-look') || 'dark';
} catch {
  // Without local storage the shell sets both a moment later.
}

// A browser without this function is older than Chrome 140, Safari 18.2 or Firefox 133, and may lack more. What is written
// here runs before the app does.
if (!Uint8Array.fromBase64) document.write('<script src="older.js"></script>');

// Safari on a phone enlarges the page for each field with letters under 16 px, and leaves it so. Fingers may enlarge it still.
if (CSS.supports('-webkit-touch-callout', 'none'))
  document.querySelector('meta[name="viewport"]').content += ', maximum-scale=1';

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
