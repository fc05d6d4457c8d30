// What can be deleted from a volume without harm: this user's caches, and his trash.
//
// Each of the two is a handler. Its default name carries the registry entry id of its volume
// ("Trash 4294967641"), so it means nothing any more once another volume has been prepared, or
// another drive has got the volume's device name.

#pragma once

#include "outside/drivelogic/volumes.h"
#include "outside/include/drivelogic.h"

class CleanHandlers {
 public:
  // As the operations of IDRIVELOGIC.
  eDRIVELOGIC_Err Prepare(const std::string& device);
  eDRIVELOGIC_Err Scan(std::vector<CLEAN_HANDLE_INFO>& out) const;
  eDRIVELOGIC_Err Purge(const std::vector<CLEAN_SELECTION>& selection,
                        std::vector<VolumeBytes>& freed) const;
  void Forget() { place_ = {}; }

 private:
  Place place_;
};
