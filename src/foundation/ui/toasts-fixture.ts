/** Returns a list to which the text of each later toast is added. The toasts are no longer shown. */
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
