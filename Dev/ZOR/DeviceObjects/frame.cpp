/*
 * Writes the log records for the three kinds of exception that `Frame::Run` catches. Command
 * failures are logged with their kind and system error as numbers, standard exceptions with their
 * `what()` text.
 */
#include "Dev/ZOR/DeviceObjects/frame.h"

#include "Dev/Foun/logger.h"

void Frame::Log(const ZORCommandsLExcept& e) const {
  TP_LOG_AS(
      operation_, module_, Failure,
      L"ZORCommands Exception, code: " << static_cast<int>(e.kind) << L", system err: " << e.code);
}

void Frame::Log(const NVMeCmdException& e) const {
  TP_LOG_AS(operation_, module_, Failure,
            words_.nvmeCommand << static_cast<int>(e.kind) << L", err: " << e.systemError
                               << L", system err: " << e.value);
}

void Frame::Log(const std::exception& e) const {
  TP_LOG_AS(operation_, module_, Failure, words_.standard << e.what() << words_.standardEnd);
}
