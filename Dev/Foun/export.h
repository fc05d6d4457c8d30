// What a library shows to others: its C factories, and the exception types that cross its boundary.

#pragma once

#define EXPORTED __attribute__((visibility("default")))
