-- All tables of a machine. A part of the layer uses its own tables only.

-- core: keys that were set, what happened, what is due, what is to go wrong
CREATE TABLE setting (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;              -- JSON; null: missing
CREATE TABLE event (id INTEGER PRIMARY KEY AUTOINCREMENT, time INTEGER NOT NULL,             -- microseconds
                    kind TEXT NOT NULL, subject TEXT NOT NULL, data TEXT NOT NULL);
CREATE TABLE agenda (id INTEGER PRIMARY KEY AUTOINCREMENT, due INTEGER NOT NULL,             -- by Uptime()
                     work TEXT NOT NULL, data TEXT NOT NULL);
CREATE INDEX agenda_due ON agenda (due);
CREATE TABLE fault (id INTEGER PRIMARY KEY AUTOINCREMENT, point TEXT NOT NULL,
                    words TEXT NOT NULL, parameters TEXT NOT NULL,
                    skip INTEGER NOT NULL, hits INTEGER);                                     -- hits left; NULL: always
CREATE TABLE record (id INTEGER PRIMARY KEY AUTOINCREMENT, kind TEXT NOT NULL, members TEXT NOT NULL);

-- registry and disks
CREATE TABLE layout (version INTEGER NOT NULL);         -- one row; another number after each change of these
INSERT INTO layout VALUES (0);
CREATE TABLE object (id INTEGER PRIMARY KEY, key TEXT NOT NULL, parent INTEGER NOT NULL,
                     class TEXT NOT NULL, drive TEXT NOT NULL, live INTEGER NOT NULL,
                     changes TEXT NOT NULL,                                                   -- by hand
                     properties TEXT NOT NULL);                                               -- once terminated
CREATE INDEX object_live ON object (key) WHERE live = 1;
CREATE TABLE drive (name TEXT PRIMARY KEY, kind TEXT NOT NULL, pattern TEXT NOT NULL,         -- its row in the code
                    attached INTEGER NOT NULL, units TEXT NOT NULL,                           -- last unit numbers
                    face TEXT NOT NULL);                                                      -- what it shows
CREATE TABLE partition (id INTEGER PRIMARY KEY, drive TEXT NOT NULL, area TEXT NOT NULL,
                        number INTEGER NOT NULL, start INTEGER NOT NULL, size INTEGER NOT NULL,
                        content TEXT NOT NULL, container INTEGER NOT NULL,                    -- its first store; 0: none
                        total INTEGER NOT NULL);                                              -- said to have; 0: its size
CREATE TABLE volume (uuid TEXT PRIMARY KEY, partition INTEGER NOT NULL,                       -- or container
                     number INTEGER NOT NULL, name TEXT NOT NULL, kind TEXT NOT NULL,
                     role TEXT NOT NULL, used INTEGER NOT NULL, flags TEXT NOT NULL,
                     mount TEXT NOT NULL, mounted INTEGER NOT NULL);                          -- order of mounting
CREATE TABLE folder (uuid TEXT PRIMARY KEY, place TEXT NOT NULL);                             -- where it lies now
CREATE TABLE hidden (path TEXT PRIMARY KEY) WITHOUT ROWID;

-- drive models
CREATE TABLE model (drive TEXT PRIMARY KEY, options TEXT NOT NULL, state TEXT NOT NULL);

-- programs, and the administrator's answers to them
CREATE TABLE prompt (id INTEGER PRIMARY KEY AUTOINCREMENT, authority TEXT NOT NULL, tool TEXT NOT NULL,
                     text TEXT NOT NULL, icon TEXT NOT NULL, outcome TEXT NOT NULL);
CREATE TABLE preference (user TEXT NOT NULL, program TEXT NOT NULL, key TEXT NOT NULL, value TEXT NOT NULL,
                         PRIMARY KEY (user, program, key)) WITHOUT ROWID;
CREATE TABLE process (pid INTEGER PRIMARY KEY, started INTEGER NOT NULL, user TEXT NOT NULL,
                      path TEXT NOT NULL);                                                    -- start time by the host
CREATE TABLE job (user TEXT NOT NULL, label TEXT NOT NULL, plist TEXT NOT NULL,
                  pid INTEGER NOT NULL, started INTEGER NOT NULL,                             -- as above
                  PRIMARY KEY (user, label)) WITHOUT ROWID;
