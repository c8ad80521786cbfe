#pragma once

// The start-ups of "ProductModel.feat". Each constant is named like its text, but for the last two.

#include "platform/system/KIVUnicodeString.h"

inline constexpr char kPrdModelCatalog[] = "ProductModel.feat";

inline const KIVUnicodeString ASMCONSTRAINT = "ASMCONSTRAINT";
inline const KIVUnicodeString ASMDISCIPLINE = "ASMDISCIPLINE";
inline const KIVUnicodeString ASMELECTRICAL = "ASMELECTRICAL";
inline const KIVUnicodeString ASMFUNCNODEVIEW = "ASMFUNCNODEVIEW";
inline const KIVUnicodeString ASMFUNCVIEW = "ASMFUNCVIEW";
inline const KIVUnicodeString ASMGEOMETRY = "ASMGEOMETRY";
inline const KIVUnicodeString ASMNODEVIEW = "ASMNODEVIEW";
inline const KIVUnicodeString ASMPART = "ASMPART";
inline const KIVUnicodeString ASMPARTDESIGN = "ASMPARTDESIGN";
inline const KIVUnicodeString ASMPARTEXTENSION = "ASMPARTEXTENSION";
inline const KIVUnicodeString ASMPRODUCT = "ASMPRODUCT";
inline const KIVUnicodeString ASMROOTVIEW = "ASMROOTVIEW";
inline const KIVUnicodeString ASMVIEW = "ASMVIEW";
inline const KIVUnicodeString ASMWINDOW = "ASMWINDOW";
inline const KIVUnicodeString ASMZONENODEVIEW = "ASMZONENODEVIEW";
inline const KIVUnicodeString ASMZONEVIEW = "ASMZONEVIEW";
inline const KIVUnicodeString CONNECTION = "CONNECTION";
inline const KIVUnicodeString CONNECTOR = "CONNECTOR";
inline const KIVUnicodeString CONNECTORSFAMILY = "CONNECTORSFAMILY";
inline const KIVUnicodeString LIGHTCONNECTOR = "LIGHTCONNECTOR";
inline const KIVUnicodeString PRDBAGOFREPS = "PRDBAGOFREPS";
inline const KIVUnicodeString PRDBAGREP = "PRDBAGREP";
inline const KIVUnicodeString PRDCONNECTION = "PRDCONNECTION";
inline const KIVUnicodeString PRDCTXINPUT = "PRDCTXINPUT";
inline const KIVUnicodeString PRDCTXREPO = "PRDCTXREPO";
inline const KIVUnicodeString PRDCXLINK = "PRDCXLINK";
inline const KIVUnicodeString PRDCXLINKS = "PRDCXLINKS";
inline const KIVUnicodeString PRDCXMANAGER = "PRDCXMANAGER";
inline const KIVUnicodeString PRDLINK = "PRDLINK";
inline const KIVUnicodeString PRDLINKMANAGER = "PRDLINKMANAGER";
inline const KIVUnicodeString PRDREP = "PRDREP";
inline const KIVUnicodeString PRODUCT = "PRODUCT";

inline const KIVUnicodeString PUBLICATIONTYPE = "PUBLISHING";
inline const KIVUnicodeString KIVAsmDef_H_INPUT = "INPUT";
