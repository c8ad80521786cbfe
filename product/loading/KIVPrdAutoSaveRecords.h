#pragma once

// Records of the auto-save log, from which an operation is run again after a restart. The default
// constructors serve the reading of the log.

#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVUnicodeString.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVMarshalArchive;

/// A record of the auto-save log. An undo only marks it as undone, and a redo runs its operation
/// again. A record that was read from the log starts as undone. An operation that is no longer
/// possible is skipped.
class KIVPrdAutoSaveRecord : public KIVSpecModification {
 public:
  void mRedo(int, KIVSetSpec&) override { Redo(); }
  void mRefuse(KIVSetSpec&) final { Refuse(); }
  void Redo() final;
  void Refuse() final { m_isUndone = true; }

  /// Write the fields of the record to the log, and read them. A product that cannot be found again
  /// is read as none.
  virtual void WriteFields(KIVMarshalArchive& archive) const;
  virtual void ReadFields(KIVMarshalArchive& archive);

 protected:
  explicit KIVPrdAutoSaveRecord(KIVIProduct* product);
  ~KIVPrdAutoSaveRecord() override;

  /// Runs the operation again, with m_product, which exists.
  virtual void RunAgain() = 0;

  KIVIProduct_var m_product;
  bool m_isUndone = false;
};

/// A component was replaced by a product or by a file. Log it before the replacement, since the
/// record names the old component.
class KIVPrdModReplace : public KIVPrdAutoSaveRecord {
  KIV_CLASS(KIVPrdModReplace)

 public:
  KIVPrdModReplace();
  /// With `allInstances` above 0, all instances of the component's reference were replaced.
  KIVPrdModReplace(const KIVIProduct_var& old, const KIVIProduct_var& product, int allInstances);
  KIVPrdModReplace(const KIVIProduct_var& old, const KIVUnicodeString& path, int allInstances);

  void WriteFields(KIVMarshalArchive& archive) const override;
  void ReadFields(KIVMarshalArchive& archive) override;

 private:
  /// How the log names the replacement. These numbers are stored; any other is read as ByPath.
  enum Form : int { Unread = -1, ByProduct = 0, ByPath = 1 };

  void RunAgain() override;

  KIVIProduct_var m_replacement;
  KIVUnicodeString m_path;
  int m_form = Unread;
  int m_allInstances = -1;
};

/// A new part was made.
class KIVPrdModStartup : public KIVPrdAutoSaveRecord {
  KIV_CLASS(KIVPrdModStartup)

 public:
  KIVPrdModStartup();
  explicit KIVPrdModStartup(KIVIProduct* product);

 private:
  void RunAgain() override;
};

/// A component was unloaded.
class KIVPrdModUnload : public KIVPrdAutoSaveRecord {
  KIV_CLASS(KIVPrdModUnload)

 public:
  KIVPrdModUnload();
  explicit KIVPrdModUnload(const KIVIProduct_var& product);

  /// Unloads the component again. When the log is replayed after a crash (a warm start), the
  /// component's document is unlocked first.
  void mRedo(int, KIVSetSpec&) override;

 private:
  void RunAgain() override;
};

/// Writes a feature into the log: a length, and as many bytes that name the feature. Null has
/// length 0.
void PrdWriteFeature(KIVMarshalArchive& archive, const KIVBaseUnknown* feature);

/// Reads a feature from the log, and opens its document if need be. Empty when the log has none
/// there, or when it cannot be found.
KIVBaseUnknown_var PrdReadFeature(KIVMarshalArchive& archive);
