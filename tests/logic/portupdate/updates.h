// Updates of a portable drive, by a new manager each.

#pragma once

#include "Dev/BL/PORTUPDATE/manager.h"
#include "Dev/Foun/ProductData/drives.h"
#include "tests/logic/portlogic/owner.h"
#include "tests/support/update_packages.h"

namespace fs = ghc::filesystem;

using Download = int (IPORTUPDATE::*)(unsigned char disk, const std::wstring& folder,
                                      const std::wstring& package, const std::string& key);

// Updates one portable drive, each time through a fresh manager, so that nothing one manager keeps
// can reach the next. What stays is the owner, which lends its service and platform to each of
// them. Package makes the download, Run gives it to the method chosen by pointer, and Relink
// returns only after the wait for the drive.
struct PortableUpdates {
  explicit PortableUpdates(const std::string& drive) : drive(drive), owner(drive) {}

  Owned<IPORTUPDATE> Updater() const {
    Owned<IPORTUPDATE> updater(CreateNew_RIRAUpdateManager());
    EXPECT_EQ(updater->Init(), 1);
    updater->SetZOR(&owner.service().Manager(), &owner.service().List());
    updater->SetCPL(&owner.platform());
    return updater;
  }

  UpdatePackage Package(const std::string& function, PackageOptions options) const {
    // Replaces a model that the caller has set; options is a copy, so the caller's own stays as it
    // was.
    options["model"] = product::IdentityOf(drive).model;
    return Downloaded(function, options);
  }
  int Run(Download download, const UpdatePackage& package) const {
    // The temporary manager lives to the end of this expression, so until the update has returned.
    return (Updater().get()->*download)(owner.disk, package.folder, package.file, package.key);
  }

  void Relink() {
    EXPECT_EQ(Updater()->Relink(owner.disk), 1);
    owner.AwaitReturn();
  }
  std::string Option(const std::string& name) const {
    return control::Run({"drive", drive})["options"][name].asString();
  }

  const std::string drive;
  Owner owner;
};
