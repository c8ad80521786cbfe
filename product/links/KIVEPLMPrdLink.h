#pragma once

#include "product/interfaces/KIVIPrdPointingProperties.h"
#include "product/links/KIVEPrdLink.h"

KIV_DECLARE(KIVEPLMPrdLink)

/// The product link of applications (KIVIPrdAppFactory). It goes out of date with any change of an
/// instance on its path, and not only when one moves. While its property PrdPointingHeldByFather is
/// set, it always counts as up to date.
class KIVEPLMPrdLink final : public KIVEPrdLink, public KIVIPrdPointingProperties {
  KIV_CLASS(KIVEPLMPrdLink)

 public:
  /// Whether the father owns the link in an attribute that does not take part in the update.
  unsigned char IsHeldByFather();

  HRESULT GetPointingProperties(unsigned mask, unsigned& value) override;
  HRESULT SetPointingProperties(unsigned mask, unsigned value) override;

  int Update(const KIVBaseUnknown_var& domain = nullptr) override;
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;
  HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& target,
                         int& index) override;
  HRESULT BindToRelay(KIVBaseUnknown* product, int knownStamp, unsigned char bind,
                      unsigned char& matched, unsigned char& bound) override;
  HRESULT GetRelayStamp(KIVBaseUnknown* product, int& stamp) override;
  HRESULT GetDependenciesStatus(KIVPrsLateDependenciesStatus& status) override;

 private:
  bool IsUpdateSuspended();
};
