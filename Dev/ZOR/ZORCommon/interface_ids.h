// Interfaces that callers ask the manager for. The texts are compared byte for byte; some have no
// braces.

#pragma once

// Served by the device-family plug-ins.
inline constexpr char kInterfaceDevInfo[] = "{9D84C70B-86C0-4675-831B-389477D3AAD7}";
inline constexpr char kInterfaceDevSmartInfo[] = "{68908126-2F47-4C41-A332-8B4C7106EB7B}";
inline constexpr char kInterfaceDevSsdAuth[] = "{F066EA97-5DE5-4554-BBF3-7488925912C7}";
inline constexpr char kInterfaceDevFwUpdate[] = "{A4A16667-1AC5-477D-9A25-7CF176AD5904}";
inline constexpr char kInterfaceDevSmartSelfTest[] = "C3C0DB89-D2BC-4747-9E0F-2C3E4355A43F";
inline constexpr char kInterfacePortableSsd[] = "{615C3D72-1B17-4070-8CFA-824616065CD0}";
inline constexpr char kInterfaceDevDmaRead[] = "{7D95C23F-5DBF-4268-A879-E2FD9DFB96F0}";
inline constexpr char kInterfaceDevDmaWrite[] = "{7096B447-F03C-4B4E-8452-1ADEC07A0536}";
inline constexpr char kInterfaceDevVuEnable[] = "21E6B61F-9F18-4766-BE8E-14CF7A4A5178";
inline constexpr char kInterfaceDevVuDisable[] = "4F9025CA-A199-4475-BFAB-FB6AA875A7BF";
inline constexpr char kInterfaceDevSfrRead[] = "C8B6DACB-5F31-419C-88CC-6107EB446789";
inline constexpr char kInterfaceDevSfrWrite[] = "7C34074A-5822-40A8-8601-26124FCB3691";
inline constexpr char kInterfaceDevStandbyImmediate[] = "060F64F4-AE8D-447F-932A-2DE10508D4F5";
inline constexpr char kInterfaceDevSmartDisableOffline[] = "515A5204-CD38-4DF4-BAA6-056E1E58E82C";

// Asked for by callers that live with the answer 2: no plug-in serves them (open_objects.h).
inline constexpr char kInterfaceIdentifyDevice[] = "{8D0EC493-4960-48B4-B6D0-7934A031CB2B}";
inline constexpr char kInterfaceLowPowerMode[] = "{A55E5356-5357-4E85-86BA-6827757F6EFD}";
inline constexpr char kInterfaceMaxPower[] = "{D04E42D6-8ACF-4EA7-B2B0-5FC84BDCEEC8}";
inline constexpr char kInterfaceLockStatus[] = "{C659CC70-1EA9-4C9C-BF2C-87C7A5159426}";
inline constexpr char kInterfaceDiskInformation[] = "{C28F8A5C-BA1B-4DB6-A931-67605DA1E1A7}";
inline constexpr char kInterfaceSecurityStatus[] = "B2A53A82-80E4-4A1F-B000-1AF39CFFADC2";
inline constexpr char kInterfaceClass0Revert[] = "ED4E73DB-7C58-4C2F-9D6B-D7103CB2F677";
inline constexpr char kInterfaceBaseComId[] = "7316B8CF-1BAF-4AF4-9BD6-805BD285B142";
inline constexpr char kInterfaceRevertSend[] = "572870BE-12CA-459E-A7D6-5D9E4CAB23BB";
inline constexpr char kInterfaceRevertReceive[] = "4FD39A85-B9A5-4E48-B207-5B3C6E3DF402";
