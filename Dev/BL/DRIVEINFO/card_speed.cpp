/*
 * Recognizes a card reader by its USB ids and firmware revision, then tells whether a card runs at
 * high or low speed in it. The first function packs generation and revision into one number; the
 * second takes it apart again and judges by the card's row in the speed table. What the tables
 * don't hold ends as kOtherReader or kUnknown.
 */
#include "Dev/BL/DRIVEINFO/card_speed.h"

#include "Dev/Foun/ProductData/card_readers.h"
#include "Dev/Foun/ProductData/usb_ids.h"
#include "Dev/Foun/texts.h"

using Performance = eCardReaderPerformanceType;
using tp_strutils::HexStringToUint;

int _GetCardReadertype(const std::string& vendor, const std::string& product,
                       const std::string& revision) {
  if (HexStringToUint(vendor) != product::kUsbVendor) return kOtherReader;
  for (int generation = 0; generation < 2; ++generation) {
    for (unsigned known : product::kCardReaders[generation]) {
      if (HexStringToUint(product) != known) continue;
      for (int age = 0; age < 3; ++age) {
        if (HexStringToUint(revision) == product::kCardReaderRevisions[age]) {
          // The third revision of the second generation gives 1 * 3 + 2 = 5, just below
          // kOtherReader.
          return generation * kSecondGeneration + age;
        }
      }
    }
  }
  return kOtherReader;
}

Performance _FindCardReader_PerformanceType(unsigned char card, unsigned char controller,
                                            const std::string& vendor, const std::string& product,
                                            const std::string& revision) {
  const int reader = _GetCardReadertype(vendor, product, revision);
  if (reader == kOtherReader) return Performance::kUnknown;
  for (const product::CardSpeed& speed : product::kCardSpeeds) {
    if (card != speed.code) continue;
    const int generation = reader / kSecondGeneration, age = reader % kSecondGeneration;
    if (speed.slowInFirst && generation == 0) return Performance::kLow;
    // Counts from 1: a controller equal to the card's code has place 1, one below it place 0,
    // which is unknown.
    const int place = controller - speed.code + 1;
    if (place < 1 || place > speed.controllers) return Performance::kUnknown;
    const bool isSlow = generation == speed.generation && place == speed.slowController &&
                        age < speed.slowRevisions;
    return isSlow ? Performance::kLow : Performance::kHigh;
  }
  return Performance::kUnknown;
}
