#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVNotification)

/// Starts a container through its KIVIPrdInit. E_UNEXPECTED for null.
HRESULT PrdInitContainerForPrdStructure(KIVIContainer* container);

/// Shows the components of the product again after the user edited the links of its document.
void ActionOnEditLinks(KIVNotification* unused, const KIVIProduct_var& product);

/// Connects the product to the views unless it is connected.
HRESULT KIVPrdActiveDefault(const KIVIProduct_var& product);

/// 1 when the path was split. With `check`, 0 unless it names an existing file.
int KIVPrdFileSplit(const KIVUnicodeString& path, int check, KIVUnicodeString& directory,
                    KIVUnicodeString& name, KIVUnicodeString& extension);

/// Whether the module redraws after a change. Starts on.
unsigned char Get_PrdDoRedraw();
void Set_PrdDoRedraw(unsigned char on);

/// Adds components to the father for files whose open failed. The two lists run in parallel; a
/// product that is missing is made from its path.
HRESULT PrdRetryOpenSession(KIVListValKIVUnicodeString* paths,
                            KIVListValKIVBaseUnknown_var* products, KIVIProduct* father);
