// Scans for the one device that a text names.

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/usb_ids.h"
#include "tests/storage/scanners/scan.h"
#include "tests/support/log_records.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// The desktop application is not started: unlike a scan of the whole machine, a scan by path
// reaches the USB drives without it.
TEST(OnePath, FindsTheDeviceThatTheTextNames) {
  const control::TestMachine machine;
  const auto manager = ReadyManager();
  // A USB path comes back as the caller wrote it, even with an entry_id of 5 or a disk_num of 3.7,
  // and gets a product_name only if it has none. The Thunderbolt path is put together anew: its
  // product_name:x is replaced. Several refusals come from parts that contradict each other, such
  // as the parent of one drive with the disk of another.
  const struct {
    const char* text;
    const char* found;  // how the entry begins; null: nothing is found
  } cases[] = {
      {"parent_id:<usb-sata IOUSBHostDevice>,entry_id:5,disk_num:3",
       "4 3 parent_id:<usb-sata IOUSBHostDevice>,entry_id:5,disk_num:3,"
       "product_name:ven_orvenda&prod_rira {"},
      {"parent_id:<usb-nvme IOUSBHostDevice>,disk_num:4,product_name:as_it_is",
       "5 4 parent_id:<usb-nvme IOUSBHostDevice>,disk_num:4,product_name:as_it_is {"},
      {"entry_id:<usb-sata IOUSBHostDevice>,disk_num:3.7",
       "4 3 entry_id:<usb-sata IOUSBHostDevice>,disk_num:3.7,"},
      {"entry_id:<thunderbolt com_orvenda_driverX_Talveron>,disk_num:6,product_name:x",
       "2 6 entry_id:<thunderbolt com_orvenda_driverX_Talveron>,product_name:ven_f1d6&dev_1002,"},
      {"disk_num:<usb-sata IOUSBHostDevice>", nullptr},  // a number of another item
      {"parent_id:<usb-sata IOUSBHostDevice>", nullptr},
      {"parent_id:<usb-sata IOUSBHostDevice>,disk_num:1e300", nullptr},
      {"parent_id:<usb-sata IOUSBHostDevice>,disk_num:-1", nullptr},
      {"parent_id:x,disk_num:3", nullptr},
      {"parent_id:<usb-sata IOUSBHostDevice>,disk_num:4", nullptr},  // another drive's disk, driver
      {"parent_id:<usb-sata IOUSBHostDevice>,entry_id:<usb-nvme com_orvenda_driver_Talveron>,"
       "disk_num:3",
       nullptr},
      {"entry_id:0,disk_num:0", nullptr},  // an internal drive's
      {"", nullptr},
  };
  for (const auto& c : cases) {
    // The scan itself must report ZOR_OK in each case, also when nothing is found; ScanWithPath
    // checks that.
    const auto drives = ScanWithPath(*manager, WithIds(c.text));
    if (c.found != nullptr) {
      // ElementsAre with one matcher also demands that there is exactly one entry, so a text may
      // not bring in a second drive.
      EXPECT_THAT(drives, ElementsAre(StartsWith(WithIds(c.found)))) << c.text;
    } else {
      EXPECT_THAT(drives, IsEmpty()) << c.text;
    }
  }
  // std::stoull throws on text that does not start with a number, such as the x in parent_id:x.
  // The exception has to end in the log and an empty list, not in the caller.
  EXPECT_THAT(LogRecords(), Contains("4 SILUX _ScanImpImpOne: Unexpected exception, what: stoull"));
}

// Product id and name decide whether a drive is served, and how it is called.
TEST(OnePath, PortableDriveIsKnownByItsUsbDevice) {
  const control::TestMachine machine;
  const auto manager = ReadyManager();
  const std::string device = "usb-sata/IOUSBHostDevice";
  // The id is looked up once, since the loop changes only properties of the device and does not
  // attach it again.
  const std::string text = WithIds("parent_id:<usb-sata IOUSBHostDevice>,disk_num:3");
  // Upper and lower case in the name make no difference: "portable ssd" is served like "Portable
  // SSD". Place 15 gives type 9 under both vendors, but the vendor changes the tag: ven_realtek
  // for a reader's vendor, ven_orvenda for kUsbVendor.
  const struct {
    int vendor;
    int place;  // in the table of portable drives; -1: a card reader's id
    const char* name;
    const char* type;  // null: not served
    const char* tag;
  } cases[] = {
      {product::kUsbVendor, 6, "portable ssd", "4", "ven_orvenda&prod_rira"},
      {product::kUsbVendor, 7, "Portable SSD", "4", "ven_orvenda&prod_rira&morvel"},
      {product::kUsbVendor, 8, "Portable SSD", "4", "ven_orvenda&prod_rira&morvel"},
      {product::kPciVendor, 9, "Rira", "5", "ven_orvenda&prod_rira"},
      {product::kUsbVendor, 13, "Portable SSD", "5", "ven_orvenda&prod_rira&zaphe"},
      {product::kUsbVendor, 14, "Portable SSD", "5", "ven_orvenda&prod_rira&zaphe"},
      {product::kReaderVendors[0], 15, "RTL Reader", "9", "ven_realtek&prod_sdcard"},
      {product::kReaderVendors[2], 18, "Pro-Reader", "9", "ven_realtek&prod_sdcard"},
      {product::kUsbVendor, 15, "RTL Reader", "9", "ven_orvenda&prod_rira"},
      {product::kUsbVendor, 0, "Bridge", nullptr, ""},
      {product::kUsbVendor, -1, "Portable SSD", nullptr, ""},
      {product::kBridgeVendor, 0, "Portable SSD", nullptr, ""},
  };
  // Each round sets vendor, product and name anew, so nothing of the case before it remains.
  for (const auto& c : cases) {
    Macctl("property " + device + " idVendor " + std::to_string(c.vendor));
    const int id = c.place < 0 ? product::kCardReaders[0][0] : product::kPortableProducts[c.place];
    Macctl("property " + device + " idProduct " + std::to_string(id));
    // The arguments are passed one by one here because the name may hold a space, as "RTL Reader"
    // does.
    control::Run({"property", device, "USB Product Name", '"' + std::string(c.name) + '"'});
    const auto drives = ScanWithPath(*manager, text);
    if (c.type == nullptr) {
      EXPECT_THAT(drives, IsEmpty()) << c.name;
      continue;
    }
    // For place 7 this is "4 3 ", the text, then ",product_name:ven_orvenda&prod_rira&morvel {".
    // The brace at the end matters: without it the shorter tag ven_orvenda&prod_rira would also
    // match an entry that has &morvel after it.
    EXPECT_THAT(drives, ElementsAre(StartsWith(std::string(c.type) + " 3 " + text +
                                               ",product_name:" + c.tag + " {")))
        << c.place;
  }
}
