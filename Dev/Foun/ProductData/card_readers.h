// How the maker's memory cards run in its card readers (usb_ids.h).
#pragma once

namespace product {

// Of the readers' firmware, in the order of their age. Each generation of readers has all three.
inline constexpr unsigned kCardReaderRevisions[3] = {0x05, 0x06, 0x32};

// A card is known by its code (cards.h) and the code of its controller. Those of one model count up
// from the card's own.
struct CardSpeed {
  char code;
  int controllers;
  int generation;      // of the readers that it was made for, counted from 0
  bool slowInFirst;    // in all readers of the first generation
  int slowController;  // the place of one that is slow, counted from 1; 0: none
  int slowRevisions;   // in so many of the oldest revisions
};

inline constexpr CardSpeed kCardSpeeds[13] = {
    {'A', 4, 1, true, 4, 1},  {'B', 3, 1, true, 3, 1},  {'C', 3, 1, true, 3, 1},
    {'D', 3, 1, true, 3, 2},  {'E', 2, 1, true, 2, 2},  {'F', 2, 1, true, 0, 0},
    {'G', 2, 1, true, 0, 0},  {'H', 2, 1, true, 0, 0},  {'I', 2, 1, true, 0, 0},
    {'J', 5, 0, false, 1, 1}, {'K', 2, 0, false, 0, 0}, {'L', 1, 0, false, 0, 0},
    {'M', 1, 1, false, 0, 0},
};

}  // namespace product
