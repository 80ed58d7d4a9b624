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

  /** An open connection would keep the memory of its run. */
  closeAll(): void {
    for (const database of this.open) database.close();
  }
}
