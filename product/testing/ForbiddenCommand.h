#pragma once

/// While an object of this class lives, the user may not run `command`, such as "Position" or
/// "Rename", on any product. The reason is "forbidden"; only for "Insert" none is given. Make only
/// one at a time.
class ForbiddenCommand {
 public:
  explicit ForbiddenCommand(const char* command);
  ~ForbiddenCommand();
};
