/** Replaces the browser's `localStorage` and `sessionStorage` in a simulation. */
export class MemoryStorage {
  private readonly texts = new Map<string, string>();

  /** Returns the object that the app uses as its storage. As in a browser, `Object.keys` lists the stored keys. */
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
