/*
 * Builds the text of a dump in one walk over the features of the document's store. Each feature is
 * written into one shared record and turned into lines at once, and these are collected by
 * container. The containers are then printed in the document's order, with their features below
 * them. The detail chosen at the start decides throughout whether stamps and identifiers appear.
 * Because the record is used again, the lines of a feature have to be made before the walk goes on
 * to the next one.
 */
#include "platform/document/file/KIVDocumentDump.h"

#include <charconv>
#include <unordered_map>

#include "platform/document/KIVDocumentState.h"
#include "platform/feature/KIVFeatureRecord.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/system/KIVFiles.h"

namespace {

using std::to_string;
using Word = std::pair<int, const char*>;

constexpr Word kFlagWords[] = {{KIVFeatureRecord::kReferenceLost, "reference-lost"},
                               {KIVFeatureRecord::kOwnName, "renamed"},
                               {KIVFeatureRecord::kOutOfDate, "out-of-date"},
                               {KIVFeatureRecord::kUpToDate, "up-to-date"},
                               {KIVFeatureRecord::kRemoved, "removed"},
                               {KIVFeatureRecord::kLeftOver, "left-over"}};

// This bit has no word in the table below, since Value shows it by the equals sign.
constexpr int kHasValue = 1;
constexpr Word kStateWords[] = {
    {2, "unset"}, {4, "added"}, {8, "own-quality"}, {16, "q1"}, {32, "frozen"}};

// The words come in the order of the table, each with a space before it, so the result can be
// appended to a line as it is. State 6 gives " unset added", and 0 gives an empty text.
KIVString Words(int bits, std::span<const Word> words) {
  KIVString text;
  for (const auto& [bit, word] : words) {
    if (bits & bit) text += KIVString(" ") + word;
  }
  return text;
}

/// The shortest text that reads back as the same number.
KIVString Real(double value) {
  char digits[32];
  // std::to_chars writes no closing zero, so the text ends at the pointer it returns. The longest
  // double takes 24 characters in this form, which fits.
  return {digits, std::to_chars(digits, std::end(digits), value).ptr};
}

class Dump {
 public:
  Dump(KIVDocumentState& document, KIVDumpDetail detail)
      : m_document(document), m_everything(detail == KIVDumpDetail::Everything) {}

  KIVString Text() {
    std::unordered_map<const KIVIContainer*, KIVString> members;
    KIVRecordWriter writer(m_document.store);
    // WriteFrom fills the record with the first feature numbered `from` or higher, so gaps are
    // skipped: after #4 it is asked for 5 and may find #9.
    for (std::uint32_t from = 1; writer.WriteFrom(from, m_record); from = m_record.id.number + 1) {
      members[m_record.container] += Feature();
    }

    KIVString text = KIVString("document ") + m_document.document.IsA();
    if (m_everything) {
      text += " " + m_document.uuid.ToString() + " modified " + to_string(m_document.modified) +
              " next " + to_string(writer.GetNextNumber());
    }
    text += "\n";
    for (const KIVContainer_var& container : m_document.containers) {
      const KIVString& features = members[container.Get()];
      if (m_everything || !features.empty()) text += Container(container->Describe()) + features;
    }
    return text;
  }

 private:
  KIVString Container(const KIVContainer::Description& container) {
    KIVString line = "container " + Quoted(container.identifier) + " " + container.type;
    if (!container.superType.empty()) line += " : " + container.superType;
    if (m_everything) line += " " + container.uuid.ToString();
    return line + "\n";
  }

  KIVString Feature() {
    const KIVFeatureRecord& record = m_record;
    KIVString text = "  " + Id(record.id) + " " + KIVString(record.type);
    if (m_everything) text += "@" + KIVString(record.catalog);
    if (!record.name.IsEmpty()) text += " " + Quoted(record.name);
    if (record.reference.number || record.reference.link)
      text += " from " + Pointer(record.reference);
    if (record.flags & KIVFeatureRecord::kFromStartUp) text += " from start-up";
    if (record.flags & KIVFeatureRecord::kCopy) text += " copy of " + Id(record.origin);
    if (record.father) text += " in #" + to_string(record.father);
    if (record.flags & KIVFeatureRecord::kCopy) text += " " + KIVString(record.role.name);
    text += Words(record.flags, kFlagWords);
    if (m_everything) {
      text +=
          " changed " + to_string(record.timeStamp) + " updated " + to_string(record.updateStamp);
    }
    text += "\n";
    for (const KIVRecordValue& value : record.values) {
      // Of a value that was reset only the stamp is left, which KIVDumpDetail::Content leaves out.
      if (m_everything || value.state || value.count) text += Value(value);
    }
    return text;
  }

  KIVString Value(const KIVRecordValue& value) {
    KIVString entries;
    // The entries of one value lie side by side in the record's array for its kind: `first` 3 and
    // `count` 2 read the entries 3 and 4.
    for (std::uint32_t i = 0; i < value.count; ++i) {
      if (i > 0) entries += ", ";
      entries += Entry(value.attribute.kind, value.first + i);
    }
    KIVString line = "    " + KIVString(value.attribute.name);
    // With the bit set but no entries, a list shows "[]" and a single value "nothing". With
    // neither, only the name and the state words are left.
    if (value.count > 0 || value.state & kHasValue) {
      line += value.attribute.isList ? " = [" + entries + "]"
                                     : " = " + (value.count > 0 ? entries : "nothing");
    }
    line += Words(value.state, kStateWords);
    if (m_everything) {
      line += " kind " + to_string(value.attribute.kind) + " changed " + to_string(value.stamp);
    }
    return line + "\n";
  }

  KIVString Entry(int kind, std::uint32_t index) {
    switch (kind) {
      case tk_double:
        return Real(m_record.reals[index]);
      case tk_integer:
        return to_string(m_record.integers[index]);
      case tk_boolean:
        return m_record.integers[index] ? "true" : "false";
      case tk_string:
      case tk_techno:
        return Quoted(m_record.texts[index]);
      default:
        return Pointer(m_record.pointers[index]);
    }
  }

  KIVString Pointer(const KIVRecordPointer& pointer) {
    // Without a link the pointer stays within this document, and the number 0 means null.
    if (!pointer.link) return pointer.number ? "#" + to_string(pointer.number) : "null";
    const KIVPointedDocument& document = *pointer.link->document;
    KIVString text = "here";
    if (!document.IsHolder()) {
      const KIVDocumentName name = document.Name();
      KIVUnicodeString folder, file;
      // A target that is there tells its own name; otherwise the stored path serves. The folder is
      // dropped, so the text does not depend on where the files lie.
      KIVSplitPath(document.Target() ? document.Target()->displayName() : name.path, folder, file);
      text = file.ToUtf8();
      if (m_everything) text += "{" + name.uuid.ToString() + "}";
    }
    for (const KIVFeatureId id : pointer.link->object) text += Id(id);
    for (const KIVString& element : pointer.link->elements) text += "/" + Quoted(element);
    return text;
  }

  KIVString Id(KIVFeatureId id) const {
    return "#" + to_string(id.number) + (m_everything ? ":" + to_string(id.birth) : "");
  }

  /// The text in quotes, on one line. UUIDs in stored paths differ from run to run, so each is
  /// replaced by a number, as "<uuid 1>".
  KIVString Quoted(const KIVUnicodeString& text) {
    KIVString quoted = "\"";
    KIVUuid uuid = KIVUuid::Nil();
    for (std::string_view rest = text.ToUtf8(); !rest.empty();) {
      if (!m_everything &&
          SUCCEEDED(KIVUuid::FromString(rest.substr(0, KIVUuid::kTextLength), uuid))) {
        // Numbers start at 1 in the order of first appearance, and a UUID keeps its number through
        // the whole dump. The features become text before the container lines do, so theirs are
        // the lower numbers.
        const auto entry = m_uuids.try_emplace(uuid, m_uuids.size() + 1).first;
        quoted += "<uuid " + to_string(entry->second) + ">";
        rest.remove_prefix(KIVUuid::kTextLength);
      } else {
        quoted += Escaped(rest.front());
        rest.remove_prefix(1);
      }
    }
    return quoted + "\"";
  }

  static KIVString Escaped(char byte) {
    if (byte == '"' || byte == '\\') return {'\\', byte};
    if (byte == '\n') return "\\n";
    // The cast lets the UTF-8 bytes from 128 up pass unchanged. Where char is signed they would
    // count as negative and reach the escape below, which works only for 0 to 31: a tab is 9 and
    // gives "\x09".
    if (static_cast<unsigned char>(byte) >= ' ') return {byte};
    return {'\\', 'x', "01"[byte / 16], "0123456789abcdef"[byte % 16]};
  }

  KIVDocumentState& m_document;
  const bool m_everything;
  // Overwritten by each WriteFrom. The indices in its values hold only for the arrays of the same
  // record.
  KIVFeatureRecord m_record;
  std::unordered_map<KIVUuid, std::size_t> m_uuids;
};

}  // namespace

KIVString KIVDumpDocument(KIVDocument* document, KIVDumpDetail detail) {
  if (!document || document->IsNull()) return "";
  return Dump(document->State(), detail).Text();
}
