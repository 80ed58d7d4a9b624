/**
 * Runs in the page: delays frames and responses, so that they arrive in another order. `SLOW=1 npm run browser` does
 * this in every test and shows the splash screen for longer.
 * This finds tests and code that would fail only rarely, on a busy machine.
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
