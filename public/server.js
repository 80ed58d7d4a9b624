// The address of the server's API. A page that is served from another place has its own version of this file.
globalThis.QZ_SERVER_BASE = location.origin;
