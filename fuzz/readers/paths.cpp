// What names an object: the text of a path, resolved and as the value of a link, and the bytes of a
// link into another document.

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/techno/KIVTechnoPath.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/testing/TestAssembly.h"

namespace {

// `kForms` is no form but their number, the bound for `TakeChoice`.
enum Form { kPath, kStoredLink, kForms };

KIVListValKIVBaseUnknown_var LinksOf(const KIVISpecObject_var& root) {
  return root->GetFeatContainer()->ListMembersHere("KIVIPrdLink");
}

std::vector<std::string> Seeds() {
  const KIVIProduct_var line = OpenSample();
  std::vector<std::string> seeds;
  for (const KIVISpecAttrAccess_var link : LinksOf(line)) {
    const KIVUnicodeString path = link->GetString(link->GetAttrKey("_TechnoPath"));
    if (!path.IsEmpty()) seeds.push_back(WithChoice(kPath, path.ToUtf8()));
  }
  // Each gives a path of two steps, such as "CtorToProd:Product!Publication:Top!", beside those
  // that the sample's links hold.
  for (const char* step : {"Publication:Top!", "Publication:Size!", "Parameters:Size!"}) {
    seeds.push_back(WithChoice(kPath, std::string("CtorToProd:Product!") + step));
  }
  const KIVILinkableObject_var bolt = FindBelow(line, "Pump.2/Bolt.1");
  seeds.push_back(WithChoice(kStoredLink, KIVViewOf(bolt->GetName_B(0))));
  return seeds;
}

bool Read(std::string_view bytes) {
  KIVApplication application("fuzz");
  if (TakeChoice(bytes, kForms) == kStoredLink) {
    // This form needs no sample: the bytes go straight to the service, and count when they lead to
    // a feature.
    return KIVSpecGetFeatureFromStream(bytes.data(), static_cast<int>(bytes.size())) != nullptr;
  }
  const KIVIProduct_var line = OpenSample();
  // The second link of the sample bears the path, so the sample must have at least two.
  const KIVISpecAttrAccess_var link = LinksOf(line)[1];
  const KIVUnicodeString path(bytes);
  KIVBaseUnknown_var object;
  // The text is tried twice, resolved directly and then as the link's own value. A connector found
  // the second way replaces the object of the first; when only the first finds one, that stays.
  RunCommand([&] {
    (void)KIVTechnoPath::Resolve(link, path.ConvertToWChar(), IID_KIVBaseUnknown, nullptr,
                                 reinterpret_cast<IUnknown**>(object.OutVoid()));
    Must(link->SetString(link->GetAttrKey("_TechnoPath"), path));
    KIVIConnector_var connector;
    if (SUCCEEDED(KIVIVirtualLink_var(link)->GetVirtualConnector(connector.Out(), 0)))
      object = connector;
  });
  Walk(line);
  if (object) Edit(line);  // A rename rewrites the paths that pass through.
  return object != nullptr;
}

const FuzzEntry entry("paths", {Seeds, Read});

}  // namespace
