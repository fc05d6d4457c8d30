// Updates of internal drives, by a new manager each. A test may exchange the flasher.

#pragma once

#include <gtest/gtest.h>

#include "Dev/BL/FWUPDATE/manager.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/host.h"
#include "tests/support/played_drives.h"
#include "tests/support/service.h"
#include "tests/support/update_packages.h"

namespace fs = ghc::filesystem;

class Updates : public testing::Test {
 protected:
  explicit Updates(const std::vector<std::string>& drives) : service_(drives) {
    const ISILDevIndex* index = nullptr;
    for (unsigned i = 0; service_.List().GetDevIndex(&index, i) == ZOR_OK; ++i) {
      const auto info = Make<ISILDevInfo>(service_.Manager(), *index);
      EXPECT_EQ(info->Execute(), DEV_OK);
      PlayedDrive drive;
      drive.model = info->GetMN();
      drive.revision = info->GetFR();
      drive.readBuffer = "00000000";  // internal drives don't say it
      drives_.drives.push_back(drive);
    }
  }

  static PackageOptions For(const std::string& drive, PackageOptions more = {}) {
    more["model"] = product::IdentityOf(drive).model;
    return more;
  }

  int Update(const std::string& drive, const UpdatePackage& package) {
    return Update(service_.PlaceOf(drive), package, package.version);
  }
  int Update(unsigned disk, const UpdatePackage& package, const std::string& image) {
    const Owned<IFWUPDATE> updater(CreateNew_FWUMgr());
    updater->SetBL(&drives_);
    updater->SetZOR(&service_.Manager(), &service_.List());
    updater->SetCPL(platform_.get());
    const Bytes key = package.Key();
    return updater->DownloadFirmware(disk, package.file.c_str(), image.c_str(), key.data(),
                                     static_cast<unsigned char>(key.size()));
  }

  const Service service_;
  PlayedDrives drives_;
  const fs::path libraries_ = OSAL::SystemUtilsImplMac::GetCurrentExeDir();

 private:
  const Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
};
