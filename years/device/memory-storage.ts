/** The browser's `localStorage`, which survives when the app is closed. */
export class MemoryStorage {
  private readonly texts = new Map<string, string>();

  /** As in a browser, the stored keys are properties of the object. */
  asStorage(): object {
    const { texts } = this;
    const own = {
      getItem: (key: string) => texts.get(key) ?? null,
      setItem: (key: string, text: string) => void texts.set(key, text),
      removeItem: (key: string) => void texts.delete(key),
    };
    return new Proxy(own, {
      ownKeys: () => [...texts.keys()],
      getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
    });
  }
}
