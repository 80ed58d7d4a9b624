let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Lets placeholders shimmer for a limited time. Otherwise a placeholder whose data never arrives would keep the browser
 * drawing.
 */
export function shimmerPlaceholders(ms = 6000): void {
  const { classList } = document.documentElement;
  classList.add('sk-live');
  clearTimeout(timer);
  timer = setTimeout(() => classList.remove('sk-live'), ms);
}
