// A host for the library. It adds no behaviour of its own: each command is a few calls.

#include <CLI/CLI.hpp>
#include <cstdio>
#include <filesystem>

#include "examples/Conveyor.h"
#include "examples/Must.h"

namespace {

namespace fs = std::filesystem;

// Throws both for a file that does not open and for a document without a root product, so the
// commands below use the root without a check.
KIVDocument* Open(const fs::path& file) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(file.c_str(), document), "cannot open " + file.string());
  if (!PrdGiveDocRootProduct(document))
    throw std::runtime_error(file.string() + " holds no product");
  return document;
}

void Print(const KIVListValKIVUnicodeString& lines) {
  for (const KIVUnicodeString& line : lines) std::puts(line.ConvertToChar());
}

/// So many levels below the root; -1 is all.
void Tree(KIVDocument* document, int levels) {
  // Without this option the node of a component stops an expansion that has no limit.
  KIVICafTreeSettingAtt_var options;
  Must(GetKIVCafTreeSettingCtrl(IID_KIVICafTreeSettingAtt, options.OutVoid()));
  Must(options->SetAutomaticExpand(levels < 0));

  KIVNavigBox box;
  box.GetController()->SetDepth(levels);
  box.AddRoot(PrdGiveDocRootProduct(document));
  std::fputs(box.Print().ConvertToChar(), stdout);
}

/// As text on the standard output, or into a file in the form that its suffix names.
void Bill(KIVDocument* document, const fs::path& out) {
  const KIVIAsmBom_var bom = PrdGiveDocRootProduct(document);
  // The bill must be computed before a conversion. ComputeBom answers with a code of its own and
  // not an HRESULT, so E_FAIL is what carries the message through Must.
  if (bom->ComputeBom(nullptr) != BomComputed) Must(E_FAIL, "there is no bill");
  // Without a file the bill goes to the standard output, which takes the text form.
  if (out.empty() || out.extension() == ".txt") {
    bom->ConvertToTxt();
  } else if (out.extension() == ".html") {
    bom->ConvertToHtml();
  } else if (out.extension() == ".xlsx") {
    bom->ConvertToXls();
  } else {
    // An unknown suffix ends here, before a file is written.
    throw std::runtime_error("a bill is written as .txt, .html or .xlsx, not as " + out.string());
  }
  if (out.empty()) return Print(bom->GetBom());

  // The error is state of the class, shared by all bills, and PrintBom's outcome is read from it.
  // Without this reset, an error left by an earlier bill would be taken for one of this file;
  // Demonstrate writes three in a row.
  KIVAsmBom::SetBomError(BomOk);
  bom->PrintBom(out.c_str());
  if (KIVAsmBom::GetBomError() != BomOk) Must(E_FAIL, "cannot write " + out.string());
}

// The columns are set on the KIVAsmBom class and not on the report, so they have to be in place
// before the listing is computed.
void Listing(KIVDocument* document) {
  const KIVIAsmListingReport_var report = PrdGiveDocRootProduct(document);
  KIVAsmBom::SetPropertiesReport({"Instance name", "Type", "Nomenclature", "Path name"});
  report->ComputeListingReport(/*listAll=*/1, nullptr);
  Print(report->GetListingReport());
}

void Export(KIVDocument* document, const fs::path& out) {
  const std::string suffix = out.extension();
  // Both refusals come before SaveAs, so a wrong suffix or a part leaves no file behind.
  if (suffix != ".txt" && suffix != ".wrl") {
    throw std::runtime_error("a structure is exported as .txt or .wrl, not as " + out.string());
  }
  if (KIVPrdIsAProductFromKIVPart(PrdGiveDocRootProduct(document))) {
    throw std::runtime_error("only an assembly can be exported, not a part");
  }
  // The format is the suffix without its dot: for "Conveyor.wrl" the pointer moves one character
  // past the start of ".wrl" and gives "wrl".
  Must(KIVDocumentServices::SaveAs(document, out.c_str(), suffix.c_str() + 1),
       "cannot write " + out.string());
}

void Demonstrate(KIVApplication& application) {
  const fs::path folder = "out";
  // DesignConveyor gives the path of what it designed, and the document is then opened from that
  // path like one a user names.
  KIVDocument* const conveyor = Open(DesignConveyor(application, folder));
  Tree(conveyor, 2);
  std::puts("");
  Bill(conveyor, "");

  std::printf("\nWritten to %s/: Conveyor.KIVProduct with a document for each product in it,\n",
              folder.c_str());
  // The same Bill and Export serve the commands, so the suffix of each name here picks the form
  // that is written.
  for (const char* name : {"bill.txt", "bill.html", "bill.xlsx"}) Bill(conveyor, folder / name);
  for (const char* name : {"structure.txt", "Conveyor.wrl"}) Export(conveyor, folder / name);
  std::puts(
      "the bill as bill.txt, bill.html and bill.xlsx, structure.txt, and the 3D view "
      "Conveyor.wrl.");
}

void Complain(std::string message) {
  // A message of several lines becomes one, so that each problem takes one line of the error
  // output.
  std::replace(message.begin(), message.end(), '\n', ' ');
  std::fprintf(stderr, "assembly: %s\n", message.c_str());
}

/// Such as the missing document of a component, which does not keep its assembly from opening.
void TellOfProblems() {
  // The lambda is generic because the two lists are reached through handles of different types.
  // Positions run from 1 up to and including the count.
  const auto tell = [](const auto& problems) {
    for (int position = 1; position <= problems->GetCount(); ++position) {
      Complain(problems->GetError(position)->GetNLSMessage().ConvertToChar());
    }
  };
  tell(KIVISaveLoadError_var(KIVSession::GetPtrSession()));
  tell(KIVIReporter_var(KIVSession::GetPtrSession()));
}

}  // namespace

int main(int argc, char** argv) {
  CLI::App program(
      "Shows what is in an assembly. Without a command it designs a conveyor in out/ and shows "
      "that.",
      "assembly");
  // No command at all is allowed and leads to Demonstrate. More than one is refused, which lets
  // the commands share `file` and `out`.
  program.require_subcommand(0, 1);
  std::string file, out;
  const auto command = [&](const char* name, const char* description) {
    CLI::App* const added = program.add_subcommand(name, description);
    added->add_option("FILE", file, "A product or part document")->required();
    return added;
  };
  // The range check refuses negative numbers from the user, so -1 can only mean that the option
  // was not given.
  int levels = -1;
  CLI::App* const tree = command("tree", "Print the specification tree, with icons and masks");
  tree->add_option("-l,--levels", levels, "Only so many levels below the root")
      ->check(CLI::Range(0, 1000000));
  CLI::App* const bill = command("bom", "Print the bill of materials");
  bill->add_option("-o,--output", out, "Write it to this .txt, .html or .xlsx file");
  CLI::App* const listing = command("listing", "List every component with its properties");
  CLI::App* const exporting =
      command("export", "Write the structure as text, or the 3D view as VRML");
  exporting->add_option("OUT", out, "A .txt or .wrl file")->required();

  try {
    program.parse(argc, argv);
    // The application starts after the parsing, so a request for help or a wrong argument ends the
    // program without it.
    KIVApplication application("assembly");
    if (*tree) Tree(Open(file), levels);
    if (*bill) Bill(Open(file), out);
    if (*listing) Listing(Open(file));
    if (*exporting) Export(Open(file), out);
    if (program.get_subcommands().empty()) Demonstrate(application);
    // These problems go to the error output and leave the exit code at 0, since the command itself
    // has succeeded.
    TellOfProblems();
    // Output is buffered, so a full disk or a closed pipe may show up only when it is flushed.
    // Without this check the program would report success for lost output.
    if (std::fflush(stdout) != 0 || std::ferror(stdout)) {
      throw std::runtime_error("cannot write to the standard output");
    }
    return 0;
  } catch (const CLI::Success& help) {
    // CLI11 throws for a request for help too. This handler must stand before the one for
    // std::exception, from which CLI::Success derives.
    return program.exit(help);
  } catch (const std::exception& error) {
    Complain(error.what());
  }
  return 1;
}
