/*
 * Turns the rows of a file into a document, and a document into rows. In both directions the
 * containers come first, because features refer to them by number, and the features follow block
 * by block, so that only one block at a time is held in decoded or encoded form. Pointed documents
 * are handled on demand: loading makes an entry when a link asks for it, and saving gives out a
 * number when a link is encoded, so their rows can be made only after the last block. The map of
 * these numbers is handed back to the caller and has to come in again when only changed blocks are
 * written.
 */
#include "platform/document/file/KIVDocumentRows.h"

#include <algorithm>
#include <unordered_map>

#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVIProjectFlag.h"
#include "platform/document/file/KIVFeatureBlock.h"
#include "platform/document/file/KIVFileFailure.h"
#include "platform/system/KIVFiles.h"

namespace {

using Flags = KIVListValKIVUnicodeString;

/// The number of the document's first container. 1 is kept for the root container, also in a
/// document without one.
std::uint32_t FirstContainerNumber(const KIVDocumentState& document) {
  return document.hasRoot ? 1 : 2;
}

KIVUuid UuidFrom(const std::string& text) {
  KIVUuid uuid = KIVUuid::Nil();
  KIVRequireOfFile(SUCCEEDED(KIVUuid::FromString(text, uuid)), "a UUID is malformed");
  return uuid;
}

/// The version tags that the file gets for this container. The application that owns its late type
/// gives them (KIVIProjectFlag); while that is missing, those read from the file stay.
Flags CurrentFlags(KIVContainer& container) {
  const KIVIProjectFlag_var owner(&container);
  if (!owner) return container.Describe().storedFlags;
  const std::unique_ptr<Flags> flags(owner->GetCurrentFlags());
  // An owner that answers null has no tags, which differs from a missing owner: the stored tags
  // are then dropped. The unique_ptr deletes the list that the owner returned.
  return flags ? *flags : Flags();
}

void CheckFlagsAreKnown(KIVContainer& container) {
  const KIVIProjectFlag_var owner(&container);
  // Without the owner nobody can judge the tags, so they pass and are kept as they were read.
  if (!owner) return;
  const std::unique_ptr<Flags> known(owner->GetKnownFlags());
  for (const KIVUnicodeString& flag : container.Describe().storedFlags) {
    // If the owner gives no list, a single stored tag is enough to refuse the file. A container
    // without stored tags passes in either case.
    if (!known || !known->Locate(flag)) {
      throw KIVFileFailure{KIVFileFailure::Newer, flag.ConvertToChar()};
    }
  }
}

class Loader final : public KIVBlockDecoder::Rows {
 public:
  Loader(const KIVFileHead& rows, KIVDocumentState& document)
      : m_rows(rows), m_document(document) {}

  KIVPointedNumbers Load(KIVBlockQueue& blocks) {
    const KIVDocumentRow& row = m_rows.document;
    if (row.type != m_document.document.IsA()) {
      throw KIVFileFailure{KIVFileFailure::Foreign, "a document of the type " + row.type};
    }
    // The next number bounds the features: AddFeatures refuses one whose number is not below it.
    KIVRequireOfFile(row.next >= 1 && row.next <= INT32_MAX, "the next number is out of range");
    // This must be set before the containers are added, as the root container is compared with it.
    m_document.uuid = UuidFrom(row.uuid);
    for (const KIVContainerRow& container : m_rows.containers) AddContainer(container);
    AddFeatures(blocks);
    m_document.modified = row.modified;
    return std::move(m_numbers);
  }

  KIVIContainer* ContainerAt(std::uint32_t number) override {
    // The subtraction is unsigned, so a number that is too low wraps round and fails the test
    // below. Number 0 in a document with a root gives 0 - 1 = 4294967295, which is no index, and
    // the answer is null.
    const std::uint32_t index = number - FirstContainerNumber(m_document);
    return index < m_document.containers.size() ? m_document.containers[index].Get() : nullptr;
  }

  /// The entry for a row of `pointed`, made when a link first asks for it. A row that no link uses
  /// gets none, so the next save drops it.
  KIVPointedDocument* PointedAt(std::uint32_t number) override {
    // The binary search relies on the rows being in ascending order of their number.
    const auto row = std::ranges::lower_bound(m_rows.pointed, number, {}, &KIVPointedRow::no);
    if (row == m_rows.pointed.end() || row->no != number) return nullptr;
    KIVRequireOfFile(number >= 1 && number <= INT32_MAX, "a pointed document is out of range");
    // The reference is to the slot in the map, so a second link with the same number finds the
    // entry that the first one made.
    KIVPointedDocument*& entry = m_numbers[number];
    if (!entry) {
      const KIVUuid uuid = row->uuid.empty() ? KIVUuid::Nil() : UuidFrom(row->uuid);
      entry =
          &m_document.pointed.AddStored({row->type, row->environment, uuid, row->path}, row->near);
    }
    return entry;
  }

 private:
  void AddContainer(const KIVContainerRow& row) {
    KIVContainer::Description description{row.identifier, row.type, row.superType,
                                          UuidFrom(row.uuid)};
    for (KIVToken flags(row.flags); !flags.IsAtEnd();) {
      description.storedFlags.Append(flags.GetNextToken("\n"));
    }
    const bool isRoot = row.no == 1;
    // The root is known by the number 1 and must carry the UUID of the document. Any other
    // container must have the next number in turn: without a root the first is 2 + 0 = 2, and with
    // the root already there it is 1 + 1 = 2.
    KIVRequireOfFile(
        isRoot ? description.uuid == m_document.uuid
               : row.no == FirstContainerNumber(m_document) + std::ssize(m_document.containers),
        "a container is out of place");
    KIVRequireOfFile(!m_document.FindContainer(description.identifier),
                     "two containers have one identifier");
    KIVRequireOfFile(description.HasFittingTypes(), "a container has no type that suits it");
    // The tags are checked after the container is added, because the owner is asked for through
    // the container itself. A failure here leaves the document partly filled.
    CheckFlagsAreKnown(m_document.AddContainer(description, isRoot));
  }

  void AddFeatures(KIVBlockQueue& blocks) {
    KIVBlockDecoder decoder(*this);
    KIVRecordReader reader(m_document.store);
    KIVFeatureRecord record;
    while (!blocks.IsEmpty()) {
      // Taking the block out before decoding frees its place in the queue, which the features made
      // from it can then use.
      const KIVBlockRow block = blocks.Take();
      for (decoder.Begin(block); decoder.Next(record);) {
        KIVRequireOfFile(record.id.number < m_rows.document.next && reader.Add(record),
                         "a feature makes no sense");
      }
    }
    // Whether the features fit together can be judged only when the last block is in.
    KIVRequireOfFile(reader.Finish(m_rows.document.next), "the features do not fit together");
  }

  const KIVFileHead& m_rows;
  KIVDocumentState& m_document;
  KIVPointedNumbers m_numbers;
};

class Maker final : public KIVBlockEncoder::Rows {
 public:
  Maker(KIVDocumentState& document, KIVPointedNumbers& numbers, const KIVBlockSink& putBlock)
      : m_document(document), m_numbers(numbers), m_putBlock(putBlock) {
    // Turned round, the map finds the number of an entry. Documents that are already in the file
    // keep their numbers that way.
    for (const auto& [number, entry] : numbers) m_pointed.emplace(entry, number);
  }

  KIVFileHead Make(const std::string& path, KIVBlockChoice choice) {
    // Each container needs its number before a block is encoded, since NumberOf looks it up with
    // `at`, which throws for one that is not there.
    for (const KIVContainer_var& container : m_document.containers) AddContainer(*container);

    KIVRecordWriter writer(m_document.store);
    choice == KIVBlockChoice::All ? AddAllBlocks(writer) : AddChangedBlocks(writer);
    // The writer is asked for a fault after all blocks have gone to the sink. The throw then ends
    // the writing before any head is returned.
    if (const char* const fault = writer.GetFault()) {
      throw KIVFileFailure{KIVFileFailure::Unwritable, fault};
    }

    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    // Encoding may have added documents to the map, so this loop has to come after the blocks. It
    // also writes the rows of documents whose numbers the caller passed in.
    for (const auto& [number, entry] : m_numbers) AddPointed(*entry, number, folder);

    m_rows.document = {.type = m_document.document.IsA(),
                       .uuid = m_document.uuid.ToString(),
                       .modified = m_document.modified,
                       .next = writer.GetNextNumber()};
    return std::move(m_rows);
  }

  std::uint32_t NumberOf(KIVIContainer* container) override { return m_containers.at(container); }

  std::uint32_t NumberOf(KIVPointedDocument* document) override {
    // A document that is met for the first time gets 0 here, which means that it has no number
    // yet.
    std::uint32_t& number = m_pointed[document];
    if (number == 0) {
      // The new number is one above the highest, and gaps are not filled: with 1 and 4 in use it
      // is 5.
      number = m_numbers.empty() ? 1 : m_numbers.rbegin()->first + 1;
      m_numbers[number] = document;
    }
    return number;
  }

 private:
  void AddContainer(KIVContainer& container) {
    // The size is taken before the container is entered, so the first one gets 1 with a root and 2
    // without. Loading expects just this sequence.
    const std::uint32_t number = FirstContainerNumber(m_document) + m_containers.size();
    m_containers[&container] = number;
    std::string flags;
    for (const KIVUnicodeString& flag : CurrentFlags(container)) (flags += flag.ToUtf8()) += '\n';
    const KIVContainer::Description& description = container.Describe();
    m_rows.containers.push_back({number, description.identifier.ConvertToChar(), description.type,
                                 description.superType, description.uuid.ToString(), flags});
  }

  void AddPointed(const KIVPointedDocument& entry, std::uint32_t number,
                  const std::filesystem::path& folder) {
    const KIVDocumentName name = entry.Name();
    // A nil UUID is written as an empty text, which PointedAt turns back into nil. For a holder,
    // both paths stay empty.
    KIVPointedRow row{
        number, name.type, name.environment, name.uuid.IsNil() ? "" : name.uuid.ToString(), "", ""};
    if (!entry.IsHolder()) {
      row.path = name.path.ToUtf8();
      const KIVUnicodeString missingAt = entry.MissingAt();
      // The way is empty for a document that has no full path yet.
      const std::filesystem::path way = KIVToPath(name.path).lexically_relative(folder);
      row.near = missingAt.IsEmpty() ? way : KIVToPath(missingAt).lexically_relative(folder);
      // For a missing document, `near` leads to the place where it was missed, and `path` keeps
      // its name by way of this folder. With the folder /a/b, the name /a/c/P and the place /x/P,
      // `path` is /a/b/./../c/P and `near` is ../../x/P.
      if (!missingAt.IsEmpty()) row.path = folder / "." / way;
    }
    m_rows.pointed.push_back(std::move(row));
  }

  void AddAllBlocks(KIVRecordWriter& writer) {
    for (bool more = writer.WriteFrom(1, m_record); more;) {
      // AddBlock leaves the next feature in `m_record`, and its number names the next block.
      // Blocks without features are thus passed over.
      more = AddBlock(m_record.id.number / kKIVFeaturesPerBlock, writer, true);
    }
  }

  void AddChangedBlocks(KIVRecordWriter& writer) {
    std::optional<std::uint32_t> previous;
    bool more = true;
    for (const std::uint32_t number : writer.ListChanged()) {
      const std::uint32_t block = number / kKIVFeaturesPerBlock;
      // Several changes in one block write it once. Comparing with the previous block alone is
      // enough only if the list is in ascending order.
      if (std::exchange(previous, block) == block) continue;
      // `m_record` holds the next feature, which may lie behind this block, since all of this
      // block's features may be removed.
      const std::uint32_t first = block * kKIVFeaturesPerBlock;
      // If a block held 100 features, a change to #410 would give block 4 and `first` 400. A
      // record left at #205 lies before that and is replaced, while one at #450 is already the
      // right one. As equality counts too, a record still at 0 is filled for block 0.
      if (more && m_record.id.number <= first) more = writer.WriteFrom(first, m_record);
      more = AddBlock(block, writer, more);
    }
  }

  /// Encodes one block. `m_record` holds the first feature that does not lie before the block;
  /// `more` is false when there is none. Returns `more` for the next block.
  bool AddBlock(std::uint32_t block, KIVRecordWriter& writer, bool more) {
    m_block.no = block;
    m_block.features.clear();
    KIVBlockEncoder encoder(*this, m_block.features);
    while (more && m_record.id.number / kKIVFeaturesPerBlock == block) {
      encoder.Add(m_record);
      more = writer.WriteFrom(m_record.id.number + 1, m_record);
    }
    // A changed block whose features are all gone is passed on as well, with no bytes. The sink
    // gets the shared `m_block`, which the next call overwrites.
    m_putBlock(m_block);
    return more;
  }

  KIVDocumentState& m_document;
  // The caller's map, which grows while links are encoded.
  KIVPointedNumbers& m_numbers;
  const KIVBlockSink& m_putBlock;
  std::unordered_map<KIVPointedDocument*, std::uint32_t> m_pointed;
  std::unordered_map<KIVIContainer*, std::uint32_t> m_containers;
  KIVFeatureRecord m_record;
  KIVBlockRow m_block;
  KIVFileHead m_rows;
};

}  // namespace

KIVPointedNumbers KIVLoadRows(const KIVFileHead& head, KIVBlockQueue& blocks,
                              KIVDocumentState& document) {
  // The queue is empty after a successful load. After a throw the document may hold part of the
  // content.
  return Loader(head, document).Load(blocks);
}

KIVFileHead KIVMakeRows(KIVDocumentState& document, const std::string& path, KIVBlockChoice choice,
                        KIVPointedNumbers& numbers, const KIVBlockSink& putBlock) {
  return Maker(document, numbers, putBlock).Make(path, choice);
}

void KIVMarkRowsSaved(KIVDocumentState& document) {
  KIVRecordWriter(document.store).MarkSaved();
  for (const KIVContainer_var& container : document.containers) {
    // The tags just written become the stored ones. If their owner is missing at a later save,
    // CurrentFlags falls back on these.
    container->SetStoredFlags(CurrentFlags(*container));
  }
}
