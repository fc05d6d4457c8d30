// A file call that fails, or at which the process ends as in a power cut: KIND:N:WHAT:PREFIX, for
// the N-th call of a kind on paths below PREFIX (or PREFIX itself). WHAT is an error number or
// `kill`.
//
//   LD_PRELOAD=.../libfilefaults.so MAC_FILE_FAULT=rename:2:kill:/tmp/folder program...
//
// | Kind   | Calls                                                                         |
// |--------|-------------------------------------------------------------------------------|
// | open   | of files and folders                                                          |
// | list   | the next name in a folder                                                     |
// | read   |                                                                               |
// | write  | also what changes a file's length, times or mode, or makes it reach the disk  |
// | close  | closes all the same                                                           |
// | rename | from there or to there                                                        |
// | remove |                                                                               |
// | mkdir  | also links                                                                    |
// | lock   |                                                                               |
//
// Seen are calls from outside the C library, which are those of all other libraries. Programs that
// the process starts are spared.
#pragma once

#ifdef __cplusplus
extern "C" {
#endif

// From now on, in place of the one before; null: none. Called while one thread runs.
void SetFileFault(const char* fault);

#ifdef __cplusplus
}
#endif
