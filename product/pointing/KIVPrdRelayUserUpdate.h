#pragma once

#include "product/interfaces/KIVIPrsLateDependencies.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/pointing/KIVPrdSpecUpdateAdapter.h"

KIV_DECLARE(KIVPrdRelayUserUpdate)

/// Base of the features that go out of date when products move: links, inputs and publications. A
/// derived class names these products (the modifiers) and the one through which it sees them (the
/// relay); this class watches them. At each update it stores their stamps in "_ModifiersTS": one
/// for each modifier, then that of the relay's reference. So a move made while the feature was not
/// loaded is noticed too. A relay that is an instance also counts as the last modifier.
///
/// A derived class ties itself to KIVISpecObject, KIVISpecUpdate and KIVIPrsLateDependencies.
class KIVPrdRelayUserUpdate : public KIVPrdSpecUpdateAdapter, public KIVIPrsLateDependencies {
  KIV_CLASS(KIVPrdRelayUserUpdate)

 public:
  /// Also compares the stored stamps, unless the update test is off. A difference marks the users,
  /// but not the feature itself, which is up to date again when an undo ends the difference.
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;

  /// Makes the list, which the caller deletes.
  virtual void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                            int& index) = 0;

  /// GetModifiers with a result, for a derived class whose modifiers may be out of reach.
  virtual HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                 KIVBaseUnknown_var& relay, int& index);

  /// The stored stamps. With `create`, a missing attribute is added; E_FAIL when that fails.
  virtual HRESULT GetStamps(KIVRawCollint& stamps, int create);
  virtual HRESULT SetStamps(const KIVRawCollint& stamps);

  /// Starts or ends the watch on a modifier's position. `matched`: the position still has the known
  /// stamp (-1 matches any). `bound` is 0 for an instance whose position is not loaded, and that
  /// has to be tried again. E_INVALIDARG when `product` is no product.
  virtual HRESULT BindToRelay(KIVBaseUnknown* product, int knownStamp, unsigned char bind,
                              unsigned char& matched, unsigned char& bound);

  /// The present stamp of a modifier's position. S_FALSE and -1 when it has none; E_INVALIDARG when
  /// `product` is no product.
  virtual HRESULT GetRelayStamp(KIVBaseUnknown* product, int& stamp);

  /// Also updates the relay's reference, and stores the present stamps while the target is there.
  int Update(const KIVBaseUnknown_var& domain = nullptr) override;

  /// Starts watching, unless that is done.
  void InitForUpdate();

  /// Stops watching.
  void ResetForUpdate();

  /// Registers again with the watched products, which may have been closed and opened since. Does
  /// nothing when the feature watches none.
  void RenewWatch();

  /// Call it when the feature has another path to its target. If it has watched the products on the
  /// old path, it watches those on the new one. It goes out of date when the target is not the same
  /// as at its last update. The objects that use the feature are told, since they do not ask.
  void WatchAgain();
  /// Does the same for the copies of the feature, when it is of a class that watches.
  static void LetCopiesWatchAgain(const KIVISpecObject_var& feature);

  /// Call it when the feature gets its first target. The target counts as up to date.
  void WatchFirst();

  /// Watch again after a modifier became rigid, which also puts the feature out of date, or
  /// flexible.
  void ReinitOnRigid();
  void ReinitOnSoft();

  /// Whether the publication, or a publication to which it leads, has lost its target.
  static bool LeadsNowhere(const KIVISpecObject_var& publication) {
    return TargetOf(publication) == Target::Lost;
  }

  /// Sets whether the feature counts as watching, as undo does.
  void ResetUpdateCache(int initialised);

  /// Switch the comparison of stamps for the whole session; it starts on.
  static void SetUpdTest();
  static void UnsetUpdTest();

  HRESULT GetDependencies(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                          int action) override;
  HRESULT GetCurrentDependenciesStamps(KIVListValKIVBaseUnknown_var* modifiers,
                                       const KIVBaseUnknown_var& relay, KIVRawCollint& stamps,
                                       int action) override;
  HRESULT GetKnownDependenciesStamps(KIVRawCollint& stamps) override;
  HRESULT GetDependenciesStatus(KIVPrsLateDependenciesStatus& status) override;

 protected:
  /// Whether the modifiers are watched.
  unsigned char GetUpdInited();
  void SetUpdInited(unsigned char on);

  /// Whether the modifiers still have the stored stamps.
  unsigned char GetListSynchro();
  void SetListSynchro(unsigned char on);

  /// Called when the modifiers cannot be found. True when no load and no activation can bring them
  /// back. The feature then stays out of date, also after an update.
  virtual bool HasLostTarget() { return false; }

  /// Whether stamps of a target are stored, maybe of a former one.
  bool KnowsTarget();

  /// Puts the feature out of date. Its users are told even when it was out of date before.
  void TellOutOfDate();

 private:
  struct Dependencies;
  enum class Target { Seen, Away, Lost };

  Dependencies AskDependencies();
  /// False when the target is not loaded. Nothing is compared then.
  bool StartWatch(Dependencies dependencies);
  void ManageUpdate(Dependencies dependencies);
  bool WatchModifiers(const KIVListValKIVBaseUnknown_var& modifiers, const KIVRawCollint& known);
  bool WatchRelay(const Dependencies& dependencies, const KIVRawCollint& known);
  void MarkWatching();
  void UpdateRelay(const KIVBaseUnknown_var& domain);
  /// Stores what the feature is up to date with.
  void KeepStamps(Dependencies& dependencies);
  KIVRawCollint CollectStamps(Dependencies& dependencies);
  bool LeavesRelayAlone();
  static Target TargetOf(const KIVISpecObject_var& relay);

  std::uint64_t m_seenReplays = 0;  ///< KIVSpecCountReplays, when it was last asked.
  bool m_isUpdInited = false;
  bool m_isReliedOn = false;  ///< Somebody has asked, and counts on being told from then on.
  bool m_isListSynchro = false;
  bool m_hasToldUsers = false;  ///< That the stamps differ.
  bool m_hasLostTarget = false;
  bool m_isPartlyAway = false;  ///< At the latest update. What is back has to be compared.
  bool m_isAtRelay = false;     ///< Updates or asks it, which may lead back here.
};
