/** A browser's small storage. It outlives the app. */
export class MemoryStorage {
  private readonly texts = new Map<string, string>();

  /** Its keys are its properties, as in a browser. */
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
