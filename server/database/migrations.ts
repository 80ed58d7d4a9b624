/**
 * The SQL scripts that bring the database to the newest format. The database stores how many of them have been applied,
 * so add new ones at the end, and never change one that was released.
 */
export const MIGRATIONS: readonly string[] = [
  // 1: the latest data of each outside source.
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

  // 3: single liquidations, and their totals by hour, day and week.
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

  // 5: messages to the support team. Their ids are derived from the ids that the devices gave them.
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

  // 6: the alert rules that the server checks, and the alerts that fired. `held` means that a rule's condition has been
  // true since it last fired.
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

  // 7: the community, the library and their files. A record with a parent is a reply, any other one a post.
  `CREATE TABLE profiles (
     account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
     nick TEXT NOT NULL DEFAULT '',
     -- In lower case: SQLite itself folds only Latin letters.
     nick_key TEXT UNIQUE,
     renamed_at INTEGER,
     about TEXT NOT NULL DEFAULT '',
     tickers TEXT NOT NULL DEFAULT '[]',
     badge TEXT,
     glow TEXT,
     photo TEXT,
     hidden INTEGER NOT NULL DEFAULT 0,
     deposit_show INTEGER NOT NULL DEFAULT 0,
     deposit_usd INTEGER,
     deposit_at INTEGER,
     rating INTEGER NOT NULL DEFAULT 0
   ) STRICT;
   CREATE TABLE records (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     feed TEXT NOT NULL,
     parent INTEGER REFERENCES records ON DELETE CASCADE,
     reply_to INTEGER REFERENCES records ON DELETE SET NULL,
     at INTEGER NOT NULL,
     hidden INTEGER NOT NULL DEFAULT 0,
     important INTEGER NOT NULL DEFAULT 0,
     points INTEGER NOT NULL,
     print TEXT NOT NULL,
     source TEXT,
     symbols TEXT NOT NULL,
     title TEXT NOT NULL,
     text TEXT NOT NULL
   ) STRICT;
   CREATE INDEX posts_of_feed ON records (feed, id) WHERE parent IS NULL AND hidden = 0;
   CREATE INDEX important_posts ON records (feed, id) WHERE parent IS NULL AND hidden = 0 AND important = 1;
   CREATE INDEX posts_of_account ON records (account, feed, id) WHERE parent IS NULL AND hidden = 0;
   CREATE INDEX records_by_print ON records (account, print);
   CREATE INDEX replies_of_post ON records (parent, hidden, id) WHERE parent IS NOT NULL;
   CREATE INDEX answers_to_reply ON records (reply_to) WHERE reply_to IS NOT NULL;
   CREATE TABLE reactions (
     record INTEGER NOT NULL REFERENCES records ON DELETE CASCADE,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     kind TEXT NOT NULL,
     points INTEGER NOT NULL,
     PRIMARY KEY (record, account)
   ) STRICT, WITHOUT ROWID;
   CREATE INDEX reactions_of_account ON reactions (account);
   -- A record's points include its reactions', and a rating is the points of an author's shown records.
   -- Triggers keep both, because they also see the rows that go with a deleted post or account.
   CREATE TRIGGER reaction_given AFTER INSERT ON reactions BEGIN
     UPDATE records SET points = points + new.points WHERE id = new.record;
   END;
   CREATE TRIGGER reaction_gone AFTER DELETE ON reactions BEGIN
     UPDATE records SET points = points - old.points WHERE id = old.record;
   END;
   CREATE TRIGGER record_written AFTER INSERT ON records BEGIN
     UPDATE profiles SET rating = rating + new.points WHERE account = new.account;
   END;
   CREATE TRIGGER record_changed AFTER UPDATE OF points, hidden ON records BEGIN
     UPDATE profiles SET rating = rating + iif(new.hidden, 0, new.points) - iif(old.hidden, 0, old.points)
     WHERE account = new.account;
   END;
   CREATE TRIGGER record_gone AFTER DELETE ON records WHEN NOT old.hidden BEGIN
     UPDATE profiles SET rating = rating - old.points WHERE account = old.account;
   END;
   -- A settled report stays, so that its reporter can't hide the same thing again.
   CREATE TABLE reports (
     record INTEGER REFERENCES records ON DELETE CASCADE,
     profile TEXT REFERENCES profiles ON DELETE CASCADE,
     reporter TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     reason TEXT NOT NULL,
     settled INTEGER NOT NULL DEFAULT 0,
     UNIQUE (record, reporter),
     UNIQUE (profile, reporter)
   ) STRICT;
   CREATE INDEX reports_of_reporter ON reports (reporter);
   -- An account's last ban, with the appeal against it. Without an end it is for ever.
   CREATE TABLE bans (
     account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
     reason TEXT NOT NULL,
     until INTEGER,
     lifted INTEGER NOT NULL DEFAULT 0,
     appeal TEXT,
     status TEXT,
     answer TEXT
   ) STRICT;
   CREATE TABLE articles (
     id TEXT PRIMARY KEY,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     status TEXT NOT NULL,
     pinned INTEGER NOT NULL,
     created INTEGER NOT NULL,
     published INTEGER,
     at INTEGER NOT NULL AS (coalesce(published, created)),
     views INTEGER NOT NULL DEFAULT 0,
     minutes INTEGER NOT NULL,
     print TEXT,
     cover TEXT,
     tags TEXT NOT NULL,
     title TEXT NOT NULL,
     summary TEXT NOT NULL,
     body TEXT NOT NULL
   ) STRICT;
   CREATE INDEX articles_in_order ON articles (status, pinned, at, id);
   -- An article's open task is all its notes.
   CREATE TABLE task_notes (
     article TEXT NOT NULL REFERENCES articles ON DELETE CASCADE,
     at INTEGER NOT NULL,
     action TEXT NOT NULL,
     note TEXT NOT NULL
   ) STRICT;
   -- A file has one owner and goes with it. It has no type until all its bytes are there.
   CREATE TABLE files (
     id TEXT PRIMARY KEY,
     record INTEGER REFERENCES records ON DELETE CASCADE,
     article TEXT REFERENCES articles ON DELETE CASCADE,
     profile TEXT REFERENCES profiles ON DELETE CASCADE,
     at INTEGER NOT NULL,
     type TEXT,
     size INTEGER NOT NULL,
     w INTEGER,
     h INTEGER,
     print TEXT
   ) STRICT;
   CREATE INDEX files_of_record ON files (record);
   CREATE INDEX files_of_article ON files (article);
   CREATE INDEX files_of_profile ON files (profile);
   CREATE TABLE file_parts (
     file TEXT NOT NULL REFERENCES files ON DELETE CASCADE,
     start INTEGER NOT NULL,
     bytes BLOB NOT NULL,
     PRIMARY KEY (file, start)
   ) STRICT;`,

  // 8: the connections to exchanges that each device (`scope`) has reported. A revoked connection stays until its
  // device confirms the removal.
  `CREATE TABLE api_links (
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     id TEXT NOT NULL,
     scope TEXT NOT NULL,
     at INTEGER NOT NULL,
     revoked INTEGER NOT NULL DEFAULT 0,
     report TEXT NOT NULL,
     PRIMARY KEY (account, id)
   ) STRICT;`,

  // 9: a reply stores which reply it answers, even after the answered reply was deleted.
  `ALTER TABLE records ADD COLUMN answered INTEGER;
   UPDATE records SET answered = reply_to;
   DROP INDEX answers_to_reply;
   ALTER TABLE records DROP COLUMN reply_to;
   ALTER TABLE records RENAME COLUMN answered TO reply_to;`,

  // 10: the code in an e-mail is derived from the column `seed` and the server's key, so that a later e-mail can
  // contain the same code.
  `DROP TABLE letter_codes;
   CREATE TABLE letter_codes (
     mail TEXT NOT NULL,
     purpose TEXT NOT NULL,
     seed TEXT NOT NULL,
     at INTEGER NOT NULL,
     note TEXT,
     PRIMARY KEY (mail, purpose)
   ) STRICT, WITHOUT ROWID;`,

  // 11: a search index of the posts' words. `FeedRecordStore.add` fills it and puts tickers between vertical bars.
  `CREATE VIRTUAL TABLE spoken USING fts5 (words, tokenize = 'trigram', detail = none);
   INSERT INTO spoken (spoken, rank) VALUES ('secure-delete', 1);
   INSERT INTO spoken (rowid, words)
   SELECT id, '~' || feed || '~ ' || title || ' ' || text || ' '
     || replace(replace(replace(symbols, '"', '|'), 'USDT|', '|'), 'USD|', '|')
     || ' |' || replace(replace(title || ' ' || text, char(10), '|'), ' ', '|') || '|'
   FROM records WHERE parent IS NULL;
   CREATE TRIGGER post_gone AFTER DELETE ON records WHEN old.parent IS NULL BEGIN
     DELETE FROM spoken WHERE rowid = old.id;
   END;`,

  // 12: which liquidations are included in the totals. They are added in batches.
  `CREATE TABLE liquidations_totalled (last_id INTEGER NOT NULL) STRICT;
   INSERT INTO liquidations_totalled SELECT seq FROM sqlite_sequence WHERE name = 'liquidations';`,

  // 13: a document is stored in parts, so that only changed parts are written.
  `CREATE TABLE document_parts (
     document TEXT NOT NULL,
     name TEXT NOT NULL,
     place INTEGER NOT NULL,
     json TEXT NOT NULL,
     UNIQUE (document, name, place)
   ) STRICT;
   INSERT INTO document_parts SELECT documents.id, key, 0, data -> fullkey FROM documents, json_each(data);
   ALTER TABLE documents DROP COLUMN data;`,

  // 14: a cloud copy is stored in parts. The parts of deleted copies are removed little by little.
  `CREATE TABLE copy_parts (
     parts INTEGER NOT NULL,
     start INTEGER NOT NULL,
     bytes BLOB NOT NULL,
     PRIMARY KEY (parts, start)
   ) STRICT;
   INSERT INTO copy_parts
   WITH RECURSIVE cut (parts, start, size) AS (
     SELECT rowid, 0, size FROM copies
     UNION ALL SELECT parts, start + 1048576, size FROM cut WHERE start + 1048576 < size
     ORDER BY 1, 2
   )
   SELECT parts, start, CAST(substr(data, start + 1, 1048576) AS BLOB) FROM cut JOIN copies ON copies.rowid = parts;
   ALTER TABLE copies RENAME TO whole_copies;
   CREATE TABLE copies (
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     rev INTEGER NOT NULL,
     at INTEGER NOT NULL,
     size INTEGER NOT NULL,
     parts INTEGER NOT NULL,
     PRIMARY KEY (account, rev)
   ) STRICT;
   INSERT INTO copies SELECT account, rev, at, size, rowid FROM whole_copies;
   DROP TABLE whole_copies;
   CREATE TABLE loose_copies (parts INTEGER PRIMARY KEY AUTOINCREMENT) STRICT;
   INSERT INTO loose_copies SELECT coalesce(max(parts), 0) + 1 FROM copies;
   CREATE TRIGGER copy_gone AFTER DELETE ON copies BEGIN
     INSERT INTO loose_copies VALUES (old.parts);
   END;`,

  // 15: posts and replies store the draft id of their device, so that a repeated request doesn't create a second one.
  `ALTER TABLE records ADD COLUMN draft TEXT;
   CREATE INDEX records_by_draft ON records (account, draft) WHERE draft IS NOT NULL;`,

  // 16: the counts of rate limiters, which name no user; and security notices that are still to be sent to account
  // owners.
  `CREATE TABLE tallied (tally TEXT NOT NULL, key TEXT NOT NULL, until INTEGER NOT NULL) STRICT;
   CREATE INDEX tallied_by_key ON tallied (tally, key);
   CREATE INDEX tallied_until ON tallied (until);
   CREATE TABLE owner_letters (
     id INTEGER PRIMARY KEY,
     account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     mail TEXT NOT NULL,
     deed TEXT NOT NULL,
     language TEXT NOT NULL,
     fact TEXT NOT NULL,
     cause TEXT NOT NULL,
     at INTEGER NOT NULL,
     tried INTEGER NOT NULL DEFAULT 0
   ) STRICT;
   CREATE INDEX owner_letters_to ON owner_letters (mail, deed);
   CREATE INDEX owner_letters_of ON owner_letters (account);`,

  // 17: an article stays in the library after its author's account was deleted.
  `ALTER TABLE articles ADD COLUMN author TEXT REFERENCES accounts ON DELETE SET NULL;
   UPDATE articles SET author = account;
   ALTER TABLE articles DROP COLUMN account;
   ALTER TABLE articles RENAME COLUMN author TO account;`,
];
