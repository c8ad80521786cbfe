#pragma once

class KIVBaseUnknown;

/// The bits of a clipboard action.
enum KIVCCPType {
  KIVCCPNone = 0,
  KIVCCPCopy = 0x01,
  KIVCCPDelete = 0x02,
  KIVCCPCut = KIVCCPCopy | KIVCCPDelete,
  KIVCCPPaste = 0x04,
  KIVCCPDragAndDrop = 0x10
};

class KIVCCP_Actor {
 public:
  /// The KIVCCPType bits of the action under way.
  static int GetCCPType();
  /// Always 1: no object is protected against the clipboard.
  static int VerifyProtection(KIVBaseUnknown* object, int = 0);
};

/// While such an object lives, KIVCCP_Actor::GetCCPType answers `type`. Each command of
/// KIVSpecClipboard makes one, with its own bits added to those that are set already.
class KIVCCPTypeScope {
 public:
  explicit KIVCCPTypeScope(int type);
  ~KIVCCPTypeScope();
  KIVCCPTypeScope(const KIVCCPTypeScope&) = delete;
  KIVCCPTypeScope& operator=(const KIVCCPTypeScope&) = delete;

 private:
  int m_before;
};
