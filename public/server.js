// Where the page finds its server's API. A build that is served from elsewhere brings a file of its own.
globalThis.QZ_SERVER_BASE = location.origin;
