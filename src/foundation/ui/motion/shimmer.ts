let timer: ReturnType<typeof setTimeout> | undefined;

/** Placeholders shimmer for a while only, so one that never gets its data doesn't keep the page painting. */
export function skLive(ms = 6000): void {
  const { classList } = document.documentElement;
  classList.add('sk-live');
  clearTimeout(timer);
  timer = setTimeout(() => classList.remove('sk-live'), ms);
}
