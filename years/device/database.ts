/** A browser's database as one run of the app sees it. */
import type { IDBFactory } from 'fake-indexeddb';

export class Connections {
  private readonly open = new Set<IDBDatabase>();

  constructor(private readonly factory: IDBFactory) {}

  asFactory(): Pick<globalThis.IDBFactory, 'open'> {
    return {
      open: (name, version) => {
        const request = this.factory.open(name, version);
        request.addEventListener('success', () => void this.open.add(request.result));
        return request;
      },
    };
  }

  /** Else the database would keep the memory of every run. */
  end(): void {
    for (const database of this.open) database.close();
  }
}
