#pragma once

#include "product/interfaces/KIVIPrsLateDependencies.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/pointing/KIVPrdSpecUpdateAdapter.h"
#include "product/pointing/PrdSeenStamps.h"

KIV_DECLARE(KIVPrdRelayUserUpdate)

/// Base of the features that go out of date when products move: links, inputs and publications. A
/// derived class names two things. The modifiers are the products on the path to its target. The
/// relay is what the path ends at: a product, a publication or a connector.
///
/// The feature watches them, and notices each move and each new result. It also notices those that
/// it has missed, for instance because its document was closed: each update stores the time stamps
/// of all modifiers and then the update stamp of the relay (PrdSeenStamps), and the first question
/// after an open compares them. A relay that is an instance counts as the last modifier too.
///
/// A derived class ties itself to KIVISpecObject, KIVISpecUpdate and KIVIPrsLateDependencies.
class KIVPrdRelayUserUpdate : public KIVPrdSpecUpdateAdapter, public KIVIPrsLateDependencies {
  KIV_CLASS(KIVPrdRelayUserUpdate)

 public:
  /// Also false when the stored stamps differ from the present ones, unless UnsetUpdTest has
  /// switched this comparison off. The objects that use the feature are then marked out of date,
  /// but not the feature itself. So it is up to date again when an undo ends the difference.
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;

  /// A copy that is put out of date also compares its stamps at the next call of IsUpToDate.
  void SetUpToDate(unsigned char upToDate) override;

  /// Gives the modifiers as a new list, which the caller deletes, and the relay. Only inputs write
  /// to `index`: see KIVPrdInputAdapter::GetModifiersOf.
  virtual void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                            int& index) = 0;

  /// GetModifiers with a result, for a derived class whose modifiers may be out of reach.
  virtual HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                 KIVBaseUnknown_var& relay, int& index);

  /// Starts or ends the watch on a modifier's position. `matched` tells whether the position still
  /// has the known stamp; -1 matches any. `bound` is 0 for an instance whose position is not
  /// loaded: call it again later. E_INVALIDARG when `product` is no product.
  virtual HRESULT BindToRelay(KIVBaseUnknown* product, int knownStamp, unsigned char bind,
                              unsigned char& matched, unsigned char& bound);

  /// The present stamp of a modifier's position. S_FALSE and -1 when it has none; E_INVALIDARG when
  /// `product` is no product.
  virtual HRESULT GetRelayStamp(KIVBaseUnknown* product, int& stamp);

  /// Updates the relay first. Afterwards stores the present stamps, while the target is there.
  int Update(const KIVBaseUnknown_var& domain = nullptr) override;

  /// Starts to watch the modifiers and the relay, unless the feature watches them already.
  void InitForUpdate();

  /// Stops watching the modifiers and the relay.
  void ResetForUpdate();

  /// Registers again with the watched products, which may have been closed and opened since. Does
  /// nothing when the feature watches none.
  void RenewWatch();

  /// Call it when the feature has another path. If anybody has asked whether it is up to date, it
  /// watches the products on the new path. When the stamps there are not the stored ones, it is out
  /// of date, and the objects that use it are marked.
  void WatchAgain();
  /// Calls WatchAgain for each copy of the feature, when its class derives from this one.
  static void LetCopiesWatchAgain(const KIVISpecObject_var& feature);

  /// Call it when the feature gets its first target. The target counts as up to date.
  void WatchFirst();

  /// Call ReinitOnRigid when a modifier has become rigid, and ReinitOnSoft when one has become
  /// flexible. Both watch the modifiers again. ReinitOnRigid also puts the feature out of date.
  void ReinitOnRigid();
  void ReinitOnSoft();

  /// Whether the publication, or a publication to which it leads, has lost its target.
  static bool LeadsNowhere(const KIVISpecObject_var& publication) {
    return TargetOf(publication) == Target::Lost;
  }

  /// Updates a feature. When it is a copy, its reference is updated first, and so on up. In the
  /// other order, the update of the reference would put those who use the copy out of date again.
  /// A copy that is up to date leaves its reference alone: that may lie in a file which the user
  /// cannot save.
  static void UpdateFromElementOn(const KIVISpecObject_var& feature,
                                  const KIVBaseUnknown_var& domain);

  /// For KIVPrdUndoUpdateCache: sets whether the feature counts as watching.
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

  /// Called when the modifiers, the products on the path to the target, cannot be found. True when
  /// no load and no activation can bring them back. The feature then stays out of date, also after
  /// an update.
  virtual bool HasLostTarget() { return false; }

  /// Whether the feature has a target. A publication without one is up to date itself, but its
  /// users have lost their target.
  virtual bool HasTarget() { return true; }

  /// Whether the feature was updated with the present target or with a former one.
  virtual bool KnowsTarget() { return !PrdSeenStamps::Of(this).IsEmpty(); }

  /// Puts the feature out of date. Its users are told even when it was out of date before.
  void TellOutOfDate();

 private:
  struct Dependencies;

  /// Which of the modifiers the feature watches. "Question" means a call of IsUpToDate.
  enum class Watch {
    Never,     ///< Nobody has asked whether the feature is up to date, so nobody has to be told.
    Ended,     ///< None. The next question starts again.
    ToRenew,   ///< Some or all. The next question starts again, since others were out of reach or
               ///< the feature is a copy that was put out of date.
    Complete,  ///< All. Each tells when it moves, so a question compares nothing.
  };

  /// What the latest look at the target has found.
  enum class Target {
    Seen,     ///< It is as at the last update.
    Changed,  ///< It has a new result, or a modifier has moved.
    Away,     ///< It is not loaded or switched off, and counts as unchanged.
    Lost,     ///< It was removed. No update helps.
  };

  Dependencies AskDependencies();
  /// Watches the modifiers and the relay, and compares their stamps with the stored ones.
  void ManageUpdate(Dependencies dependencies);
  bool WatchModifiers(const KIVListValKIVBaseUnknown_var& modifiers, const PrdSeenStamps& known);
  bool WatchRelay(const Dependencies& dependencies, const PrdSeenStamps& known);
  void UpdateRelay(const KIVBaseUnknown_var& domain);
  /// Stores the present stamps of the modifiers and the relay. `isNewResult`: an update has just
  /// computed the feature.
  void KeepStamps(Dependencies& dependencies, bool isNewResult);
  PrdSeenStamps CollectStamps(Dependencies& dependencies);
  bool LeavesRelayAlone();
  static Target TargetOf(const KIVISpecObject_var& relay);
  /// Throws for a state that cannot be, in debug builds.
  void CheckState() const;

  Watch m_watch = Watch::Never;
  Target m_target = Target::Seen;
  /// The objects that use the feature were told that it is out of date, though it has no mark
  /// itself.
  bool m_hasToldUsers = false;
  bool m_isAtRelay = false;         ///< Updates or asks the relay, which may lead back here.
  std::uint64_t m_seenReplays = 0;  ///< KIVSpecCountReplays at the latest question.
};
