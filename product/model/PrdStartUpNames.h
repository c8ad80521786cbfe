#pragma once

// The start-ups of "ProductModel.feat". Each constant is named like its text, but for the last two.

#include "platform/system/KIVUnicodeString.h"

inline constexpr char kPrdModelCatalog[] = "ProductModel.feat";

extern const KIVUnicodeString ASMCONSTRAINT;
extern const KIVUnicodeString ASMDISCIPLINE;
extern const KIVUnicodeString ASMELECTRICAL;
extern const KIVUnicodeString ASMFUNCNODEVIEW;
extern const KIVUnicodeString ASMFUNCVIEW;
extern const KIVUnicodeString ASMGEOMETRY;
extern const KIVUnicodeString ASMNODEVIEW;
extern const KIVUnicodeString ASMPART;
extern const KIVUnicodeString ASMPARTDESIGN;
extern const KIVUnicodeString ASMPARTEXTENSION;
extern const KIVUnicodeString ASMPRODUCT;
extern const KIVUnicodeString ASMROOTVIEW;
extern const KIVUnicodeString ASMVIEW;
extern const KIVUnicodeString ASMWINDOW;
extern const KIVUnicodeString ASMZONENODEVIEW;
extern const KIVUnicodeString ASMZONEVIEW;
extern const KIVUnicodeString CONNECTION;
extern const KIVUnicodeString CONNECTOR;
extern const KIVUnicodeString CONNECTORSFAMILY;
extern const KIVUnicodeString LIGHTCONNECTOR;
extern const KIVUnicodeString PRDBAGOFREPS;
extern const KIVUnicodeString PRDBAGREP;
extern const KIVUnicodeString PRDCONNECTION;
extern const KIVUnicodeString PRDCTXINPUT;
extern const KIVUnicodeString PRDCTXREPO;
extern const KIVUnicodeString PRDCXLINK;
extern const KIVUnicodeString PRDCXLINKS;
extern const KIVUnicodeString PRDCXMANAGER;
extern const KIVUnicodeString PRDLINK;
extern const KIVUnicodeString PRDLINKMANAGER;
extern const KIVUnicodeString PRDREP;
extern const KIVUnicodeString PRODUCT;

extern const KIVUnicodeString PUBLICATIONTYPE;    ///< "PUBLISHING"
extern const KIVUnicodeString KIVAsmDef_H_INPUT;  ///< "INPUT"
