#pragma once

#include "product/interfaces/KIVIPrsLateDependencies.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/paths/KIVPrdSpecUpdateAdapter.h"

KIV_DECLARE(KIVPrdRelayUserUpdate)

/// Base of the features that go out of date when products move: links, inputs and publications. A
/// derived class names these products (the modifiers) and the one through which it sees them (the
/// relay); this class watches them and keeps their stamps in "_ModifiersTS".
class KIVPrdRelayUserUpdate : public KIVPrdSpecUpdateAdapter, public KIVIPrsLateDependencies {
  KIV_CLASS(KIVPrdRelayUserUpdate)

 public:
  /// Also compares the stored stamps, unless the update test is off.
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override;

  /// Makes the list, which the caller deletes.
  virtual void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                            int& index) = 0;

  /// GetModifiers with a result, for a derived class whose modifiers may be out of reach.
  virtual HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                 KIVBaseUnknown_var& relay, int& index);

  /// The stored stamps. With `create`, a missing attribute is added.
  virtual HRESULT GetStamps(KIVRawCollint& stamps, int create);
  virtual HRESULT SetStamps(const KIVRawCollint& stamps);

  /// Starts or ends the watch on a modifier's position. `matched`: it still has the known stamp (-1
  /// matches any). `bound`: nothing is left to watch.
  virtual HRESULT BindToRelay(KIVBaseUnknown* product, int knownStamp, unsigned char bind,
                              unsigned char& matched, unsigned char& bound);

  /// The present stamp of a modifier's position.
  virtual HRESULT GetRelayStamp(KIVBaseUnknown* product, int& stamp);

  /// Stores the present stamps.
  int Update(const KIVBaseUnknown_var& domain) override;

  /// Starts watching, unless that is done.
  void InitForUpdate();

  /// Stops watching.
  void ResetForUpdate();

  /// Watch again after a modifier became rigid, which also puts the feature out of date, or
  /// flexible.
  void ReinitOnRigid();
  void ReinitOnSoft();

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

  /// Whether their stamps are the stored ones.
  unsigned char GetListSynchro();
  void SetListSynchro(unsigned char on);
};
