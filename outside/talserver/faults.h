// What tests can make go wrong, with the control command's word `fault`:
//
//   fault server [WHERE] FLAW    WHERE: a server (policy, report, files), or what is asked of it
//                                (a message's "MSG", report, a file's name)
//   fault tls [HOST] FLAW        servers.h lists the flaws
//
// | Flaw        | The server                                                              |
// |-------------|-------------------------------------------------------------------------|
// | down        | refuses connections; for whole servers (mac/host/network.cpp)           |
// | silent      | says nothing: nothing at all, or after the request that WHERE names     |
// | reset       | breaks off, before it reads anything or after the request               |
// | drip        | sends a byte every 9 s                                                  |
// | trickle     | sends 1 KiB every 20 s                                                  |
// | status=N    | answers with this status                                                |
// | chunked     | sends the content in chunks                                             |
// | badchunk    | announces a chunk of FFFFFFFFFFFFFFEC bytes                             |
// | empty       | sends no content                                                        |
// | short       | sends 20 bytes: encrypted ones as an answer, or the beginning of a file |
// | nojson      | answers a message with something else than JSON                         |
// | nomsg       | with a wrong "MSG"                                                      |
// | avail=N     | with this "AVAIL"                                                       |
// | two         | with its entry twice                                                    |
// | type=MEMBER | with a value of a wrong kind in this member                             |
// | wrong       | sends a file with other content                                         |
// | nolength    | without its length                                                      |
// | huge        | announces a file of 1 TB                                                |
#pragma once

#include <string>
#include <vector>

// The flaws that are on for what these words name. Each question counts a hit, if it is on.
class Flaws {
 public:
  Flaws(std::string point, std::vector<std::string> names)
      : point_(std::move(point)), names_(std::move(names)) {}

  bool Has(const std::string& flaw) const;
  std::string ValueOf(const std::string& flaw) const;  // "": off

 private:
  const std::string point_;
  const std::vector<std::string> names_;
};
