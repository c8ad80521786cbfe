#pragma once

/// While one lives, the user may not do the command, such as "Position" or "Rename", with any
/// product. One at a time.
class ForbiddenCommand {
 public:
  explicit ForbiddenCommand(const char* command);
  ~ForbiddenCommand();
};
