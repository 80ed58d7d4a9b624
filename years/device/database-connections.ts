/** Opens IndexedDB for one run of the app and closes all its connections when the run ends. */
import type { IDBFactory } from 'fake-indexeddb';

export class DatabaseConnections {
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

  /** Closes all connections, because an open one would keep the memory of the ended run from being freed. */
  closeAll(): void {
    for (const database of this.open) database.close();
  }
}
