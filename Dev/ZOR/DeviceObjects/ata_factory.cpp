#include "Dev/ZOR/DeviceObjects/ata_factory.h"

#include "Dev/Foun/json.h"

std::optional<int> PassThrough(const ISILCDevIndex& index) {
  const auto detail = ParseJson(DetailOf(index));
  if (!detail) return std::nullopt;
  return (*detail)["PT_TYPE"].asInt();
}

bool MakeAtaSmartInfo(const wchar_t* module, IAtaLibCtrl& layer, const ISILCDevIndex& index,
                      void** object) {
  auto ata = TransferFrom(layer, &IAtaLibCtrl::CreateXfer, index);
  if (!ata) return false;
  auto smart = DeviceOn(layer, &IAtaLibCtrl::CreateSmartDevice, std::move(ata), index);
  return MakeOn<ZORDevSmartInfoAta>(module, std::move(smart), object, true);
}
