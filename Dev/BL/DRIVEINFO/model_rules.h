// Which of the maker's drives a model name stands for. `type` is the storage layer's interface
// type.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/device_index.h"

bool _CheckIsModelNameOEM(const std::string& model);
bool _CheckIsModelNameRIRA(const std::string& model);  // a portable drive
bool _CheckIsModelNameOrvendaCandidate(const std::string& model);
bool _CheckIsModelNameOrvendaSDXCWithNVMe(const std::string& model, const std::string& manufacturer,
                                          DeviceInterface::eIntfType type);
bool _CheckIsModelNameOrvendaNVMeCandidateWithSC(const std::string& model,
                                                 DeviceInterface::eIntfType type);
bool _CheckIsModelNameOrvendaNVMeDriverSupported(const std::string& model,
                                                 DeviceInterface::eIntfType type);
