// What drive details answer. Names of volumes travel as the numbers of their bytes.
//
//   {"BASIC_DISKINFO":{"MODEL":"Orvenda SSD 901",...},"IS_NEED_UPDATE":true,"RESP_TYPE":1}

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"

// What kind of files there is how much of.
struct CLASSIFY_INFO {
  uint32_t type = 0;  // 0 pictures, 1 video, 2 audio, 3 documents, 4 the rest
  uint64_t size = 0;  // bytes
  uint64_t files = 0;
  static constexpr auto kKeys = JsonKeys(JsonKey{"CLASSIFY_TYPE", &CLASSIFY_INFO::type},
                                         JsonKey{"TOTAL_FILES_SIZE", &CLASSIFY_INFO::size},
                                         JsonKey{"TOTAL_FILES_COUNT", &CLASSIFY_INFO::files});
};

struct VOLUME_INFO {
  std::vector<uint8_t> device, name, fileSystem;  // UTF-8
  std::vector<CLASSIFY_INFO> classification;
  uint64_t freeSpace = 0, totalSpace = 0;  // bytes
  bool isLocked = false;
  int32_t partitionNumber = 0;
  uint32_t state = 0;  // IDIComm::VOLUME_INFO::sizeStatus, 0 for others than 1 to 4
  bool isFusion = false;
  static constexpr auto kKeys = JsonKeys(
      JsonKey{"VOLUME_LETTER", &VOLUME_INFO::device}, JsonKey{"VOLUME_NAME", &VOLUME_INFO::name},
      JsonKey{"FILE_SYSTEM", &VOLUME_INFO::fileSystem},
      JsonKey{"CLASSIFY_INFO_LIST", &VOLUME_INFO::classification},
      JsonKey{"FREE_SPACE", &VOLUME_INFO::freeSpace},
      JsonKey{"TOTAL_SPACE", &VOLUME_INFO::totalSpace},
      JsonKey{"IS_VOLUME_ENCRYPTED", &VOLUME_INFO::isLocked},
      JsonKey{"PARTITION_NUM", &VOLUME_INFO::partitionNumber},
      JsonKey{"ERR_TYPE", &VOLUME_INFO::state}, JsonKey{"IS_VOL_FUSION", &VOLUME_INFO::isFusion});
};

class DDFeatMsg {
 public:
  enum Response : uint32_t {
    kDetails = 1,
    kCleanUpList = 2,
    kCleanedUp = 3,
    kCleanUpSettings = 4,
    kClassificationStarted = 5,
    kClassified = 6,  // comes later, of itself
    kClassificationForgotten = 7,
    kReleased = 8,
    kRefused = 9,
    kRenamed = 10,
  };

  struct VOL_CLEAN_SIZE_INFO {
    std::string volume;
    uint64_t bytes = 0;
    static constexpr auto kKeys = JsonKeys(JsonKey{"VOLUME_LETTER", &VOL_CLEAN_SIZE_INFO::volume},
                                           JsonKey{"BYTES_USED", &VOL_CLEAN_SIZE_INFO::bytes});
  };
  struct CLEAN_HANDLE_INFO {
    std::string defaultName, displayName, description;
    uint64_t bytesUsed = 0;
    int32_t priority = 0;
    bool isSelected = false, hasSettings = false;
    std::vector<VOL_CLEAN_SIZE_INFO> volumes;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"DEF_NAME", &CLEAN_HANDLE_INFO::defaultName},
                 JsonKey{"DISP_NAME", &CLEAN_HANDLE_INFO::displayName},
                 JsonKey{"DESCRIPTION", &CLEAN_HANDLE_INFO::description},
                 JsonKey{"BYTES_USED", &CLEAN_HANDLE_INFO::bytesUsed},
                 JsonKey{"PRIORITY", &CLEAN_HANDLE_INFO::priority},
                 JsonKey{"IS_STATE_FLAG", &CLEAN_HANDLE_INFO::isSelected},
                 JsonKey{"IS_VIEW_BTN", &CLEAN_HANDLE_INFO::hasSettings},
                 JsonKey{"VOL_CLEAN_SIZE_INFO_LIST", &CLEAN_HANDLE_INFO::volumes});
  };

  struct CLASSIFY_DETAILS_RESULT {
    uint64_t files = 0, folders = 0;
    uint64_t totalSpace = 0, usedSpace = 0;  // bytes
    std::vector<CLASSIFY_INFO> details;
    std::string path;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"TOT_NUM_FILES", &CLASSIFY_DETAILS_RESULT::files},
                 JsonKey{"TOT_NUM_FOLDERS", &CLASSIFY_DETAILS_RESULT::folders},
                 JsonKey{"TOTAL_SPACE", &CLASSIFY_DETAILS_RESULT::totalSpace},
                 JsonKey{"USED_SPACE", &CLASSIFY_DETAILS_RESULT::usedSpace},
                 JsonKey{"CLASSIFY_INFO_LIST", &CLASSIFY_DETAILS_RESULT::details},
                 JsonKey{"VOLUME_PATH", &CLASSIFY_DETAILS_RESULT::path});
  };

  // One drive. Speeds and widths are codes of the drive's records, 0 where its interface has none.
  struct BASIC_DEVICE_INFO_LIST {
    std::string model, firmware, serialNumber;
    uint32_t physicalDrive = 0;
    bool isSsd = false, isUsb = false, isCardOrFlashDrive = false;
    bool isMakers = false, isMakersOem = false, isMakersPortable = false, isMakersFlash = false;
    bool isMakersCard = false, isMakersNvmeCard = false, isMakersSsdInEnclosure = false;

    // 1 SATA, 2 NVMe, 3 USB-SATA, 4 USB-NVMe, 5 card in a USB reader, 6 flash drive, 7 card in a
    // slot, 8 NVMe card, 0 other.
    uint32_t interfaceType = 0;
    uint32_t sataMode = 0;
    std::string nvmeDriver;
    uint32_t currentSpeed = 0, maxSpeed = 0, deviceMaxSpeed = 0;
    uint32_t sataSlotMaxSpeed = 0, sataSystemMaxSpeed = 0;
    uint32_t pcieSlotMaxSpeed = 0, pcieSystemMaxSpeed = 0;
    uint32_t currentWidth = 0, slotMaxWidth = 0, systemMaxWidth = 0, deviceMaxWidth = 0;
    uint32_t usbProtocol = 0, usbSpeed = 0;
    uint32_t usbSlotMaxSpeed = 0, usbSystemMaxSpeed = 0, usbDeviceMaxSpeed = 0;
    std::string cardIdentification, controllerVersion;

    uint64_t capacity = 0, usedCapacity = 0, bytesWritten = 0;
    uint32_t health = 3;           // 0 good, 1 fair, 2 critical, 3 not known
    uint16_t temperature = 65535;  // degrees Celsius; 65535 not known
    bool needsHmbDriver = false, isHmbDisabled = false, isHmbEnabled = false;
    bool isTcgLocked = false;
    uint32_t volumeCount = 0;
    std::vector<VOLUME_INFO> volumes;

    using Info = BASIC_DEVICE_INFO_LIST;
    static constexpr auto kKeys = JsonKeys(
        JsonKey{"MODEL", &Info::model}, JsonKey{"FIRMWARE", &Info::firmware},
        JsonKey{"SERIAL", &Info::serialNumber}, JsonKey{"PHYSICAL_NO", &Info::physicalDrive},
        JsonKey{"IS_SSD", &Info::isSsd}, JsonKey{"IS_USB", &Info::isUsb},
        JsonKey{"IS_UFD_SDC", &Info::isCardOrFlashDrive}, JsonKey{"IS_ORVENDA", &Info::isMakers},
        JsonKey{"IS_ORVENDA_OEM", &Info::isMakersOem},
        JsonKey{"IS_ORVENDA_RIRA", &Info::isMakersPortable},
        JsonKey{"IS_ORVENDA_UFD", &Info::isMakersFlash},
        JsonKey{"IS_ORVENDA_SDC", &Info::isMakersCard},
        JsonKey{"IS_ORVENDA_SDXC_NVMe", &Info::isMakersNvmeCard},
        JsonKey{"IS_ORVENDA_SSD_WITH_ENCLOSURE", &Info::isMakersSsdInEnclosure},
        JsonKey{"INTERFACE_TYPE", &Info::interfaceType}, JsonKey{"INTF_SATA_MODE", &Info::sataMode},
        JsonKey{"INTF_NVME_DRIVER", &Info::nvmeDriver},
        JsonKey{"INTF_CUR_SPEED", &Info::currentSpeed}, JsonKey{"INTF_MAX_SPEED", &Info::maxSpeed},
        JsonKey{"DEV_MAX_SPEED", &Info::deviceMaxSpeed},
        JsonKey{"SATA_SLOT_MAX_SPEED", &Info::sataSlotMaxSpeed},
        JsonKey{"SATA_SYSTEM_MAX_SPEED", &Info::sataSystemMaxSpeed},
        JsonKey{"PCIE_SLOT_MAX_SPEED", &Info::pcieSlotMaxSpeed},
        JsonKey{"PCIE_SYSTEM_MAX_SPEED", &Info::pcieSystemMaxSpeed},
        JsonKey{"INTF_CUR_LINKWIDTH", &Info::currentWidth},
        JsonKey{"SLOT_MAX_LINKWIDTH", &Info::slotMaxWidth},
        JsonKey{"PCIE_SLOT_MAX_WIDTH", &Info::slotMaxWidth},
        JsonKey{"SYSTEM_MAX_LINKWIDTH", &Info::systemMaxWidth},
        JsonKey{"PCIE_SYS_MAX_WIDTH", &Info::systemMaxWidth},
        JsonKey{"DEV_MAX_LINKWIDTH", &Info::deviceMaxWidth},
        JsonKey{"USB_PROTOCOL", &Info::usbProtocol}, JsonKey{"USB_SPEED", &Info::usbSpeed},
        JsonKey{"SLOT_MAX_USB_SPEED", &Info::usbSlotMaxSpeed},
        JsonKey{"SYSTEM_MAX_USB_SPEED", &Info::usbSystemMaxSpeed},
        JsonKey{"DEVICE_MAX_SPEED", &Info::usbDeviceMaxSpeed},
        JsonKey{"IDENTIFICATION_NUM", &Info::cardIdentification},
        JsonKey{"CONTROLLER_VER", &Info::controllerVersion}, JsonKey{"CAPACITY", &Info::capacity},
        JsonKey{"USED_CAPACITY", &Info::usedCapacity}, JsonKey{"TBW", &Info::bytesWritten},
        JsonKey{"HEALTH_STATUS", &Info::health}, JsonKey{"TEMPERATURE", &Info::temperature},
        JsonKey{"IS_HMB_UNDER_WIN10RS1_WARNING", &Info::needsHmbDriver},
        JsonKey{"IS_HMB_DISABLED_WARNING", &Info::isHmbDisabled},
        JsonKey{"IS_HMB_ENABLED_INFO", &Info::isHmbEnabled},
        JsonKey{"IS_DRIVE_ENCRYPTED", &Info::isTcgLocked},
        JsonKey{"CNT_OF_VOLUME", &Info::volumeCount},
        JsonKey{"PARTITION_VOLUME_MAP", &Info::volumes});
  };

  explicit DDFeatMsg(Response respType = kRefused, uint32_t errType = 0)
      : respType(respType), errType(errType) {}

  void AddCleanHandleInfo(const CLEAN_HANDLE_INFO& handler) { cleanHandlers.push_back(handler); }

  // Only what belongs to the response. Empty after a failure.
  std::string ToStr() const;

  Response respType;
  uint32_t errType;
  bool needUpdate = false;
  std::string volume;  // or folder
  BASIC_DEVICE_INFO_LIST drive;
  std::vector<CLEAN_HANDLE_INFO> cleanHandlers;
  uint64_t gainedSpace = 0;  // bytes
  CLASSIFY_DETAILS_RESULT classification;
};
