// The texts that machine/data.S puts into the library.
#pragma once

extern "C" {
extern const char machineSchemaText[];    // schema.sql: all tables of a machine
extern const char machineDefaultsText[];  // defaults.json: value of every key that has no row
}
