// Who has a drive to himself.
//
// Many requests take several commands: a session and its calls, a challenge and what it is good
// for, the phases of a tunnel, the reads that a card takes for a command. Those of two users that
// mix make others of them, and an answer goes to whoever asks first. So whoever sends such commands
// takes a turn at the drive before the first, and keeps it until the last is answered:
//
//   const Owned<IDriveTurn> turn(transfer.TakeTurn());
//   if (!turn) return SILC_FAILED;
//
// The transfer layer that serves the drive keeps the turns, for all plug-ins of the process. Turns
// are given in the order in which they were asked for. A thread that has the drive gets another
// turn at once, and the drive is free when it has released all of them.

#pragma once

// Ends with its release, on whatever thread.
class IDriveTurn {
 public:
  virtual ~IDriveTurn() = default;
  virtual void Release() = 0;
};
