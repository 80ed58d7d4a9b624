/** A file remembers how many of these it has had. So add yours at the end, and never change one that is out. */
export const MIGRATIONS: readonly string[] = [
  // 1: what was last read from each outside source.
  `CREATE TABLE documents (
     id TEXT PRIMARY KEY,
     data TEXT,
     changed_at INTEGER,
     ok_at INTEGER,
     fail_at INTEGER,
     error TEXT
   ) STRICT;`,

  // 2: large trades, and the coins whose trades are followed.
  `CREATE TABLE big_trades (
     coin TEXT NOT NULL,
     t INTEGER NOT NULL,
     side TEXT NOT NULL,
     price REAL NOT NULL,
     usd REAL NOT NULL,
     n INTEGER NOT NULL,
     PRIMARY KEY (coin, t, side, price, usd)
   ) STRICT, WITHOUT ROWID;
   CREATE INDEX big_trades_by_time ON big_trades (t);
   CREATE TABLE followed_coins (
     coin TEXT PRIMARY KEY,
     asked_at INTEGER NOT NULL,
     since INTEGER NOT NULL,
     next INTEGER NOT NULL,
     read_to INTEGER NOT NULL
   ) STRICT;`,

  // 3: liquidations one by one, and their totals by hour, day and week.
  `CREATE TABLE liquidations (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     at INTEGER NOT NULL,
     sym TEXT NOT NULL,
     ex TEXT NOT NULL,
     side TEXT NOT NULL,
     usd REAL NOT NULL,
     price REAL NOT NULL,
     pair TEXT NOT NULL
   ) STRICT;
   -- Devices remember the last id that they saw. Begun at the clock, even a new file goes on above an old one.
   INSERT INTO sqlite_sequence (name, seq) VALUES ('liquidations', unixepoch() * 1000);

   -- Each holds all that is filtered and summed, so that a search never leaves it.
   CREATE INDEX liquidations_of_coin ON liquidations (sym, id, at, ex, side, usd, price);
   CREATE INDEX liquidations_from_10000 ON liquidations (id, at, sym, ex, side, usd, price) WHERE usd >= 10000;
   CREATE INDEX liquidations_from_100000 ON liquidations (id, at, sym, ex, side, usd, price) WHERE usd >= 100000;
   CREATE INDEX liquidations_from_1000000 ON liquidations (id, at, sym, ex, side, usd, price) WHERE usd >= 1000000;

   -- Between which ids an hour's liquidations lie: some are told late, so ids and times don't quite agree.
   CREATE TABLE liquidation_hours (t INTEGER PRIMARY KEY, first_id INTEGER NOT NULL, last_id INTEGER NOT NULL) STRICT;

   -- A period begins at t and is span ms long. The empty sym stands for all coins; top is the largest liquidation.
   CREATE TABLE liquidation_totals (
     span INTEGER NOT NULL,
     t INTEGER NOT NULL,
     sym TEXT NOT NULL,
     ex TEXT NOT NULL,
     side TEXT NOT NULL,
     usd REAL NOT NULL,
     n INTEGER NOT NULL,
     top_usd REAL NOT NULL,
     top_id INTEGER NOT NULL,
     top_at INTEGER NOT NULL,
     top_sym TEXT NOT NULL,
     PRIMARY KEY (span, t, sym, ex, side)
   ) STRICT, WITHOUT ROWID;

   -- The same over all exchanges: a tenth of the rows for the usual ranking of coins.
   CREATE TABLE liquidation_coins (
     span INTEGER NOT NULL,
     t INTEGER NOT NULL,
     sym TEXT NOT NULL,
     long REAL NOT NULL,
     short REAL NOT NULL,
     n INTEGER NOT NULL,
     PRIMARY KEY (span, t, sym)
   ) STRICT, WITHOUT ROWID;`,

  // 4: accounts with their keys, sessions and cloud copies.
  `CREATE TABLE server_key (mark TEXT NOT NULL) STRICT;
   CREATE TABLE accounts (
     id TEXT PRIMARY KEY,
     mail TEXT NOT NULL UNIQUE,
     created INTEGER NOT NULL,
     delete_at INTEGER,
     session_days INTEGER NOT NULL DEFAULT 180,
     last_rev INTEGER NOT NULL DEFAULT 0
   ) STRICT;
   CREATE INDEX accounts_to_erase ON accounts (delete_at) WHERE delete_at IS NOT NULL;
   CREATE TABLE passwords (
     account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
     hash TEXT NOT NULL,
     salt TEXT NOT NULL,
     iter INTEGER NOT NULL,
     key_pw TEXT NOT NULL
   ) STRICT;
   CREATE TABLE data_keys (
     account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
     sealed BLOB NOT NULL
   ) STRICT;
   CREATE TABLE authenticators (
     account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
     sealed BLOB NOT NULL,
     begun INTEGER NOT NULL,
     since INTEGER,
     step INTEGER NOT NULL
   ) STRICT;
   CREATE TABLE recovery_codes (
     account TEXT NOT NULL REFERENCES authenticators ON DELETE CASCADE,
     hash TEXT NOT NULL,
     PRIMARY KEY (account, hash)
   ) STRICT, WITHOUT ROWID;
   CREATE TABLE letter_codes (
     mail TEXT NOT NULL,
     purpose TEXT NOT NULL,
     hash TEXT NOT NULL,
     at INTEGER NOT NULL,
     tries INTEGER NOT NULL,
     note TEXT,
     PRIMARY KEY (mail, purpose)
   ) STRICT, WITHOUT ROWID;
   CREATE TABLE device_keys (
     hash TEXT PRIMARY KEY,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE
   ) STRICT, WITHOUT ROWID;
   CREATE INDEX device_keys_of_account ON device_keys (account);
   CREATE TABLE sessions (
     id TEXT PRIMARY KEY,
     token TEXT NOT NULL UNIQUE,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     device TEXT NOT NULL,
     device_key TEXT,
     platform TEXT NOT NULL,
     version TEXT NOT NULL,
     ip TEXT NOT NULL,
     via TEXT NOT NULL,
     created INTEGER NOT NULL,
     last_used INTEGER NOT NULL
   ) STRICT;
   CREATE INDEX sessions_of_account ON sessions (account);
   -- The data stand last, so that the other columns are read without them.
   CREATE TABLE copies (
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     rev INTEGER NOT NULL,
     at INTEGER NOT NULL,
     size INTEGER NOT NULL,
     data TEXT NOT NULL,
     PRIMARY KEY (account, rev)
   ) STRICT;`,

  // 5: messages to the support; the id is made of the one that their device gave them.
  `CREATE TABLE tickets (
     id TEXT PRIMARY KEY,
     account TEXT REFERENCES accounts ON DELETE CASCADE,
     at INTEGER NOT NULL,
     passed_on INTEGER NOT NULL DEFAULT 0,
     tries INTEGER NOT NULL DEFAULT 0,
     subject TEXT NOT NULL,
     text TEXT NOT NULL
   ) STRICT;
   CREATE TABLE ticket_pictures (ticket TEXT NOT NULL REFERENCES tickets ON DELETE CASCADE, jpeg BLOB NOT NULL) STRICT;
   CREATE INDEX pictures_of_ticket ON ticket_pictures (ticket);`,

  // 6: the alert rules that the server checks, and what fired. A rule is held while it has held since it fired.
  `CREATE TABLE alert_rules (
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     id TEXT NOT NULL,
     sym TEXT NOT NULL,
     rule TEXT NOT NULL,
     fired_at INTEGER,
     held INTEGER NOT NULL DEFAULT 0,
     PRIMARY KEY (account, id)
   ) STRICT;
   CREATE INDEX alert_rules_of_symbol ON alert_rules (sym);
   CREATE TABLE alert_events (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     rule TEXT NOT NULL,
     t INTEGER NOT NULL,
     title TEXT NOT NULL,
     body TEXT NOT NULL
   ) STRICT;
   CREATE INDEX alert_events_of_account ON alert_events (account);`,
];
