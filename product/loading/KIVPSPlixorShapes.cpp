#include "platform/representation/KIVIPrsRep.h"
#include "product/loading/KIVPrdDocListener.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdBags.h"
#include "product/settings/KIVPrdSettings.h"

void KIVPSPlixorServices::ShapeActivationforYBT(KIVIProductRep_var bag) {
  if (!KIVPrdSettings::GetForceNoDefaultShapesOnOpen()) return;
  KIVPrdDocListener* const listener = KIVPrdGetDocListener(/*create=*/1);
  for (const KIVBaseUnknown_var& representation : PrdRepsIn(bag)) {
    if (!representation || !representation->Answers<KIVIPrsRep>()) continue;
    listener->AddPrdRep(representation, KIVPrdDocListener::PrdRepVisualize);
  }
}
