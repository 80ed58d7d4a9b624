/** Collects the texts of toasts for tests, instead of showing them. */
export function captureToasts(): string[] {
  const texts: string[] = [];
  let root = document.getElementById('toast-root');
  if (!root) {
    root = document.createElement('div');
    root.id = 'toast-root';
    document.body.append(root);
  }
  root.append = (...nodes) => void texts.push(...nodes.map((node) => (node as Node).textContent ?? ''));
  return texts;
}
