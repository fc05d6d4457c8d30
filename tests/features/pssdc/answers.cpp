// What the portable-drive feature says, letter by letter.

#include <gtest/gtest.h>

#include "Dev/App/RIRA/PSSDC/rira_feat_msg.h"

namespace {

using Answer = RIRAFeatMsg;

// Writes a record as answer text. Without a number from the caller the answer starts at 0. A
// record such as DoInitSeq then brings its own, 13, while DeviceArrivalSeq stays at 0 and is told
// apart by its cmd.
template <class Record>
std::string Text(const Record& record, int command = 0) {
  Answer answer(command);
  answer.SetParam(record);
  const std::string text = answer.ToStr();
  // Writing must not use up or change the answer, so a second call has to give the same text.
  EXPECT_EQ(answer.ToStr(), text);
  return text;
}

TEST(PortableDriveAnswer, TextsAreThoseThatItsReadersKnow) {
  const RIRACommon::DevInfo drive{"M", "S", "p"};
  // Keys come out sorted, whatever the order of the fields: the record takes M, S, p and the text
  // has mn, path, sn. The cases close the outer brace after this piece, but the next one closes it
  // itself.
  const std::string dev = R"("dev":{"mn":"M","path":"p","sn":"S"})";
  const std::string service = R"("sn":"S","to":"{0A761AD8-D914-49BE-B937-06688ACA8FA3}"})";
  // FPSupport is not a field of the record but follows from its list of fingerprints: an empty
  // list gives false and no Fingerprints key, two entries give true and the array, in which the
  // one without a name stays.
  const struct {
    std::string text, expected;
  } cases[] = {
      {Answer(5).ToStr(), R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":5})"},
      {Text(Answer::GetState_Resp{3, true, 66051, "Ada", {}}, 2),
       R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":2,"Result":{"FPSupport":false,"ImageVersion":66051,)"
       R"("IsImageValid":true,"MasterUserName":"Ada","Mode":3}})"},
      {Text(Answer::GetState_Resp{2, false, 0, "", {{true, "Thumb"}, {false, ""}}}, 2),
       R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":2,"Result":{"FPSupport":true,"Fingerprints":)"
       R"([{"Enabled":true,"Name":"Thumb"},{"Enabled":false,"Name":""}],"ImageVersion":0,)"
       R"("IsImageValid":false,"MasterUserName":"","Mode":2}})"},
      {Text(Answer::GetFpState_Resp{3}), R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":8,"fpState":3})"},
      {Text(Answer::DoInitSeq{drive}), R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":13,)" + dev + "}"},
      {Text(Answer::DoUnlockSeq{drive}), R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":14,)" + dev + "}"},
      {Text(Answer::DoSecDisabledSeq{drive}),
       R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":25,)" + dev + "}"},
      {Text(Answer::DeviceLeft{drive}), R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":12,)" + dev + "}"},
      {Text(Answer::DeviceArrivalSeq{"S"}),
       R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":0,"cmd":"AddDeviceSeq",)" + service},
      {Text(Answer::DeviceLeftSeq{"S"}),
       R"({"DETAIL":255,"ERROR":0,"RESP_TYPE":0,"cmd":"RemoveDeviceSeq",)" + service},
  };
  // The written text ends in a line feed, which the table leaves out.
  for (const auto& each : cases) EXPECT_EQ(each.text, each.expected + "\n");
}

}  // namespace
