#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVIContainer)

/// The copy, cut, paste and delete commands. A selection holds features or paths that end in one.
///
/// Each command is one transaction, or a part of the one under way. What an adapter throws takes
/// that transaction back: a command of its own then answers E_FAIL with the last error, while
/// inside another transaction the exception passes on to it.
class KIVSpecClipboard {
 public:
  /// Replaces the content of the clipboard, in every format that the selection's container can
  /// both extract and paste. E_FAIL, and the old content stays, when no format gives a boundary.
  static HRESULT Copy(const KIVListValKIVBaseUnknown_var& selection);
  /// Pastes into a feature, a path or a container. Without a format (null or ""), takes the first
  /// one of the receiver's that the clipboard holds. E_FAIL when none fits, or the target takes
  /// nothing; the last error tells why. `pasted` lists the new instances. In the format
  /// "KIVSpecBreakLink", which makes new references too, it lists only the last one.
  static HRESULT Paste(KIVBaseUnknown* target, const char* format,
                       KIVListValKIVBaseUnknown_var& pasted);
  /// Copy, then Delete. What the copy leaves out of the selection stays where it is: S_FALSE.
  static HRESULT Cut(const KIVListValKIVBaseUnknown_var& selection);
  /// Deletes the selected objects. S_FALSE when only some could be deleted, E_FAIL when none could.
  static HRESULT Delete(const KIVListValKIVBaseUnknown_var& selection);
};

/// KIVOpenClipboard empties the clipboard. KIVCloseClipboard does nothing: it is there for programs
/// that call the two in pairs.
void KIVOpenClipboard();
void KIVCloseClipboard();

/// 1 for a container of the clipboard document.
int KIVSpecIsClipSource(KIVIContainer* container);
/// Whether pasting as new references ("KIVSpecBreakLink") is forbidden. Always 0: it is allowed.
int KIVSpecWithoutCCPBreakLink();
