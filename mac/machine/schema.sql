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
CREATE TABLE object (id INTEGER PRIMARY KEY, parent INTEGER NOT NULL, place INTEGER NOT NULL,
                     class TEXT NOT NULL, drive TEXT NOT NULL, properties TEXT NOT NULL,
                     live INTEGER NOT NULL);
CREATE INDEX object_parent ON object (parent, place);
CREATE TABLE drive (name TEXT PRIMARY KEY, kind TEXT NOT NULL, options TEXT NOT NULL,
                    attached INTEGER NOT NULL, units TEXT NOT NULL);                          -- last unit numbers
CREATE TABLE partition (id INTEGER PRIMARY KEY AUTOINCREMENT, drive TEXT NOT NULL, area TEXT NOT NULL,
                        number INTEGER NOT NULL, start INTEGER NOT NULL, size INTEGER NOT NULL,
                        content TEXT NOT NULL, kind TEXT NOT NULL);                           -- "": no file system
CREATE TABLE volume (uuid TEXT PRIMARY KEY, partition INTEGER NOT NULL, container TEXT NOT NULL,
                     number INTEGER NOT NULL, name TEXT NOT NULL, kind TEXT NOT NULL,
                     role TEXT NOT NULL, total INTEGER NOT NULL, free INTEGER NOT NULL,
                     flags TEXT NOT NULL, mount TEXT NOT NULL, mounted INTEGER NOT NULL);     -- order of mounting
CREATE TABLE node (unit TEXT PRIMARY KEY, owner TEXT NOT NULL);
CREATE TABLE hidden (path TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TABLE prompt (id INTEGER PRIMARY KEY AUTOINCREMENT, authority TEXT NOT NULL, tool TEXT NOT NULL,
                     text TEXT NOT NULL, icon TEXT NOT NULL, outcome TEXT NOT NULL);

-- drive models
CREATE TABLE model (drive TEXT PRIMARY KEY, options TEXT NOT NULL, state TEXT NOT NULL);

-- programs
CREATE TABLE preference (user TEXT NOT NULL, program TEXT NOT NULL, key TEXT NOT NULL, value TEXT NOT NULL,
                         PRIMARY KEY (user, program, key)) WITHOUT ROWID;
CREATE TABLE process (pid INTEGER PRIMARY KEY, started INTEGER NOT NULL, user TEXT NOT NULL,
                      path TEXT NOT NULL);                                                    -- start time by the host
CREATE TABLE job (user TEXT NOT NULL, label TEXT NOT NULL, plist TEXT NOT NULL, pid INTEGER NOT NULL,
                  status INTEGER NOT NULL, PRIMARY KEY (user, label)) WITHOUT ROWID;
