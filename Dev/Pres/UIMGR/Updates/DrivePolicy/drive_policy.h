// Which drives are the maker's and whether they have to prove it, when no server can tell.
//
//   const AuthMgr tables;
//   record.isOrvenda = tables.IsOrvendaSSD(model, revision);
//   record.authPolicy = tables.GetAuthenticationPolicy(model, revision);

#pragma once

#include <cstdint>
#include <string>

// Names and revisions are compared letter by letter, as the drive reports them. For the maker's
// flash drives product::kFlashRevision takes the place of the revision. Any thread may ask.
class AuthMgr {
 public:
  enum eAUTH_MODEL_TYPE : uint8_t {};  // the number of a model family
  enum eAUTH_TRIAL_TYPE : uint8_t {
    eAUTH_NotGenuine = 0,  // also the answer for a drive that nobody knows
    eAUTH_MustProve = 1,
    eAUTH_Trusted = 2,
  };

  // True when the model has this revision, whatever its policy is.
  bool IsOrvendaSSD(const std::string& model, const std::string& revision) const;
  eAUTH_TRIAL_TYPE GetAuthenticationPolicy(const std::string& model,
                                           const std::string& revision) const;
};
