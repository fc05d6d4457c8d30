// The texts that the user interface, the service and the portable-drive feature exchange.

#include <gtest/gtest.h>

#include "Dev/App/RIRA/PSSDC/rira_pres_msg.h"

namespace {

// The message starts without a command number, so the CMD_TYPE in the text has to come from the
// record.
template <class Record>
std::string Text(const Record& record) {
  RIRAPresMsg message;
  message.SetParam(record);
  return message.ToStr();
}

// What the user interface sends, read and written again.
template <class Record>
std::string Again(const std::string& text) {
  // The text goes through the record into a second message. What the record doesn't hold can't
  // come back, so a field that is lost in reading shows up as a difference in the text.
  RIRAPresMsg message;
  Record record;
  // Expectations and not assertions, as a gtest assertion can't leave a function that returns a
  // value.
  EXPECT_TRUE(message.Parse(text));
  EXPECT_TRUE(message.GetParam(record));
  return Text(record);
}

// Keys are compared letter by letter, and they differ between commands: the arrival and the
// leaving of a device say devpath, the others that have a path say devPath. SetName stands here
// twice because one record writes two numbers: 16 when usePassword is false, 17 when it is true.
TEST(PortableDriveCommand, TextsAreThoseOfTheUserInterface) {
  using M = RIRAPresMsg;
  const struct {
    // A plain function pointer lets one table hold instances of the template for different
    // records.
    std::string (*again)(const std::string&);
    const char* text;
  } cases[] = {
      {Again<M::GetState>, R"({"CMD_TYPE":2,"devPath":"p","diskIndex":4,"useIndex":true})"},
      {Again<M::SetPassword>,
       R"({"CMD_TYPE":4,"d":"cGFzcw==","devPath":"p","diskIndex":4,"useIndex":true})"},
      {Again<M::Unlock>,
       R"({"CMD_TYPE":5,"d":"cGFzcw==","devPath":"","diskIndex":4,"useIndex":false})"},
      {Again<M::RemovePassword>, R"({"CMD_TYPE":6,"d":"cGFzcw==","diskIndex":4})"},
      {Again<M::FP_EnrollStart>,
       R"({"CMD_TYPE":7,"devPath":"p","diskIndex":4,"fpIndex":2,"useIndex":true})"},
      {Again<M::FP_EnrollState>, R"({"CMD_TYPE":8,"devPath":"p","diskIndex":4,"useIndex":true})"},
      {Again<M::FP_EnrollCancel>, R"({"CMD_TYPE":9,"devPath":"p","diskIndex":4,"useIndex":true})"},
      {Again<M::FP_Remove>,
       R"({"CMD_TYPE":10,"devPath":"p","diskIndex":4,"fpIndex":2,"useIndex":true})"},
      {Again<M::DeviceArrived>, R"({"CMD_TYPE":11,"devpath":"p"})"},
      {Again<M::DeviceLeft>, R"({"CMD_TYPE":12,"devpath":"p"})"},
      {Again<M::ChangePassword>, R"({"CMD_TYPE":15,"d":"b2xk","diskIndex":4,"e":"bmV3"})"},
      {Again<M::SetName>,
       R"({"CMD_TYPE":16,"d":"","devPath":"p","diskIndex":4,"name":"n","useIndex":true,"usePassword":false})"},
      {Again<M::SetName>,
       R"({"CMD_TYPE":17,"d":"b2xk","devPath":"p","diskIndex":4,"name":"n","useIndex":true,"usePassword":true})"},
      {Again<M::FP_SetName>,
       R"({"CMD_TYPE":21,"devPath":"p","diskIndex":4,"fpIndex":2,"name":"n","useIndex":true})"},
      {Again<M::InitTCG>, R"({"CMD_TYPE":22,"diskIndex":4})"},
      {Again<M::Revert>, R"({"CMD_TYPE":23,"diskIndex":4,"psid":"PSID"})"},
      {Again<M::ValidatePwd>, R"({"CMD_TYPE":24,"d":"cGFzcw==","diskIndex":4})"},
  };
  for (const auto& each : cases) EXPECT_EQ(each.again(each.text), std::string(each.text) + "\n");
}

// Fields are read in the order useIndex, diskIndex, devPath, and the first that doesn't fit ends
// the reading. With "yes" for useIndex the disk keeps its initial 255, though the text says 3.
// With an array for devPath the 3 has already been stored. A missing disk is read as 0, not left
// at 255. Numbers are converted where they can be: 1 is true, 5 becomes the text "5", and 257 is
// cut to eight bits, 257 - 256 = 1.
TEST(PortableDriveCommand, WhatIsMissingIsEmptyAndWhatDoesNotFitIsRefused) {
  const struct {
    const char* text;
    bool read;
    int disk;
    const char* path;
  } cases[] = {
      {R"({"CMD_TYPE":2})", true, 0, ""},
      {R"({"CMD_TYPE":2,"useIndex":1,"diskIndex":257,"devPath":5})", true, 1, "5"},
      {R"({"CMD_TYPE":2,"useIndex":"yes","diskIndex":3})", false, 255, ""},
      {R"({"CMD_TYPE":2,"diskIndex":3,"devPath":[]})", false, 3, ""},
  };
  for (const auto& each : cases) {
    RIRAPresMsg message;
    RIRAPresMsg::GetState state;
    // All these texts are commands, so a failure here would make the checks of the fields
    // pointless.
    ASSERT_TRUE(message.Parse(each.text));
    EXPECT_EQ(message.GetParam(state), each.read) << each.text;
    // This is checked after a refusal too, since the record then holds what was read up to the bad
    // field.
    EXPECT_EQ(state.diskIndex, each.disk) << each.text;
    EXPECT_EQ(state.devPath, each.path) << each.text;
  }
}

// A fraction is cut off, 2.7 to 2, but a number in quotes or below zero is refused and leaves
// cmdType at 0. An object without the number and a bare null both count as command 0, so 0 alone
// doesn't tell a refusal: the result of Parse does.
TEST(PortableDriveCommand, OnlyAnObjectWithANumberIsACommand) {
  const struct {
    const char* text;
    bool command;
    int number;
  } cases[] = {
      {"", false, 0},
      {"{", false, 0},
      {"[]", false, 0},
      {R"({"CMD_TYPE":"2"})", false, 0},
      {R"({"CMD_TYPE":-1})", false, 0},
      {R"({"CMD_TYPE":2.7})", true, 2},
      {"{}", true, 0},
      {"null", true, 0},
  };
  for (const auto& each : cases) {
    // A new message for each text, or the number of the one before could pass for this one's.
    RIRAPresMsg message;
    EXPECT_EQ(message.Parse(each.text), each.command) << each.text;
    EXPECT_EQ(message.cmdType, each.number) << each.text;
  }
}

}  // namespace
