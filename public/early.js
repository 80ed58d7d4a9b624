// Runs before the first paint, so that the page never flashes in another skin.
try {
  document.documentElement.dataset.skin = localStorage.getItem('qz-skin') || 'spb';
} catch {
  // Without local storage the page keeps the usual skin.
}
