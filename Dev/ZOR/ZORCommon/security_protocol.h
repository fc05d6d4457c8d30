// Replies to SECURITY PROTOCOL IN, and to its NVMe twin: one nested type per protocol or use.
//
// The parsers read nothing past `length`, don't throw and don't log. A descriptor or an entry that
// is cut off by the end of the data ends the walk; missing bytes count as 0.

#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

struct SCSISecurityProtocol {
  enum eSP : uint8_t {
    INFORMATION = 0x00,
    TCG_1 = 0x01,
    TCG_2 = 0x02,
    ATA_PASSWORD = 0xEF,
    VENDOR_STATUS = 0xF1,
    CLASS0_REVERT = 0xF2,
    OEM = 0xFC,
    PORTABLE_DRIVE = 0xFD,
    TALVERON = 0xFE,
  };

  // The protocols that a drive supports.
  static std::vector<uint8_t> ParseSupportedProtocolIn(const uint8_t* data, size_t length);

  struct SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD {
    uint16_t SecuritySupported = 0;
    uint16_t SecurityEnabled = 0;
    uint16_t SecurityLocked = 0;
    uint16_t SecurityFrozen = 0;

    static SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD
    ParseAtaDeviceServerPasswordSecurityData(const uint8_t* data, size_t length);
  };

  // The maker's own protocol. The protocol-specific value names a function; a request and the read
  // of its answer carry the same one.
  struct SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON {
    enum Function : uint16_t {
      SUPPORTED_COMMANDS = 0x0001,
      COMMAND_STATUS = 0x0002,
      AUTHENTICATION = 0x0003,
      IDENTIFY = 0x0005,
      LOG_PAGE = 0x0006,
      FORMAT = 0x0007,
      OROM_DOWNLOAD = 0x0008,
      EXTENDED_SMART = 0x0009,
      MAX_POWER = 0x0010,
      SELF_TEST = 0x0031,
      LINK_POWER = 0x0032,
      LED_STATUS = 0x0033,
      TELEMETRY = 0x0034,
      QLS30_ENHANCED_SMART = 0x0036,
      QLS30_EXTENDED_SMART = 0x0037,
      QLS30_ORVENDA_SMART = 0x0038,
      QLS40_CLIENT_SMART = 0x003D,
    };
    using eSPSP_IN = Function;
    using eSPSP_OUT = Function;

    struct SupportedCMDsData {
      struct SupportedCMD {
        uint16_t firstCode;
        uint16_t secondCode;
      };

      uint32_t version1 = 0;
      uint32_t version2 = 0;
      std::string versionText;  // `Parse` appends
      std::array<uint8_t, 32> signature{};
      std::vector<SupportedCMD> supportedCmds;

      void Parse(const std::vector<uint8_t>& data);
      bool IsSignatureValid() const;
      bool IsCMDSupported(uint16_t firstCode, uint16_t secondCode) const;
    };
  };

  // Three readings of the TCG level-0 discovery data.
  struct SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL {
    static constexpr uint16_t kNoComId = 0xFFFF;

    uint8_t LockingSupported = 0;
    uint8_t LockingEnabled = 0;
    uint8_t Locked = 0;
    uint8_t MBREnabled = 0;
    uint8_t MBRDone = 0;
    uint16_t BaseComID = kNoComId;

    static SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL ParseLevel_0_Discovery(const uint8_t* data,
                                                                          size_t length);
  };
  struct SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE {
    uint8_t reserved = 0;
    uint8_t EDriveEnabled = 0;

    static SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE ParseLevel_0_Discovery(const uint8_t* data,
                                                                        size_t length);
  };
  struct SECURITY_PROTOCOL_SPECIFIC_01h_BASECOMID {
    static uint16_t ParseLevel_0_Discovery(const uint8_t* data, size_t length);  // 0: none
  };

  struct SECURITY_PROTOCOL_SPECIFIC_F1h_SECURITY_VU_COMMAND {
    enum eSPSP : uint16_t {};  // chosen by the caller, sent unchanged

    static bool Parse_SecurityProtocol(const uint8_t* data, size_t length);
  };
};
