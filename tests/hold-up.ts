/**
 * Runs in the page: frames and answers come late, and not in their order. `SLOW=1 npm run browser` does that to every
 * test, under a splash that stands on over the first screen, and so finds what a test or the app takes for granted and a
 * busy machine breaks one time in a hundred.
 */
export function slowDownPage(): void {
  const frame = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (draw) => Number(setTimeout(() => frame(draw), 250));
  window.cancelAnimationFrame = (request) => clearTimeout(request);

  const ask = window.fetch;
  window.fetch = async (...request) => {
    const answer = await ask(...request);
    await new Promise((done) => setTimeout(done, 3000 * Math.random()));
    return answer;
  };
}
