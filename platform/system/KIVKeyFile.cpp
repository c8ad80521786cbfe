#include "platform/system/KIVKeyFile.h"

#include <algorithm>

#include "platform/system/KIVFiles.h"

namespace {

using Item = KIVKeyFile::Item;
using Entry = KIVKeyFile::Entry;

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

/// Reads one line of a key file from left to right.
class LineReader {
 public:
  explicit LineReader(std::string_view line) : m_rest(line) {}

  std::optional<Entry> ReadEntry() {
    const std::optional<Item> key = ReadItem("=");
    if (!key || (key->text.empty() && !key->quoted) || !Take('=')) return std::nullopt;

    Entry entry{key->text, {}, Take('[')};
    if (!entry.isArray || !Take(']')) {
      do {
        const std::optional<Item> item = ReadItem(entry.isArray ? ",]" : "");
        if (!item) return std::nullopt;
        entry.items.push_back(*item);
      } while (entry.isArray && Take(','));
      if (entry.isArray && !Take(']')) return std::nullopt;
    }
    if (!Trimmed(m_rest).empty()) return std::nullopt;
    return entry;
  }

 private:
  bool Take(char sign) {
    m_rest = Trimmed(m_rest);
    if (!m_rest.starts_with(sign)) return false;
    m_rest.remove_prefix(1);
    return true;
  }

  std::optional<Item> ReadItem(std::string_view ends) {
    if (Take('"')) return ReadQuoted();
    const std::string_view bare = m_rest.substr(0, m_rest.find_first_of(ends));
    m_rest.remove_prefix(bare.size());
    return Item{std::string(Trimmed(bare)), false};
  }

  std::optional<Item> ReadQuoted() {
    std::string text;
    for (std::size_t at = 0; at < m_rest.size(); ++at) {
      char c = m_rest[at];
      if (c == '"') {
        m_rest.remove_prefix(at + 1);
        return Item{std::move(text), true};
      }
      if (c == '\\' && ++at < m_rest.size()) c = m_rest[at] == 'n' ? '\n' : m_rest[at];
      text += c;
    }
    return std::nullopt;
  }

  std::string_view m_rest;
};

std::string Quoted(std::string_view text) {
  std::string out = "\"";
  for (const char c : text) {
    if (c == '"' || c == '\\' || c == '\n') out += '\\';
    out += c == '\n' ? 'n' : c;
  }
  return out + '"';
}

}  // namespace

std::optional<KIVKeyFile> KIVKeyFile::Parse(std::string_view text) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  if (text.find('\0') != text.npos) return std::nullopt;

  KIVKeyFile file;
  while (!text.empty()) {
    const std::string_view whole = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(whole.size() + 1, text.size()));
    const std::string_view line = Trimmed(whole);
    if (line.empty() || line.starts_with('#')) continue;
    std::optional<Entry> entry = LineReader(line).ReadEntry();
    if (!entry) return std::nullopt;
    file.entries.push_back(std::move(*entry));
  }
  return file;
}

std::optional<KIVKeyFile> KIVKeyFile::Read(const std::filesystem::path& path) {
  const std::optional<std::string> text = KIVReadFile(path);
  return text ? Parse(*text) : std::nullopt;
}

std::string KIVKeyFile::ToText() const {
  std::string out;
  for (const Entry& entry : entries) {
    const bool plainKey = !entry.key.empty() && entry.key.find_first_of("=#\" \t\r\n") == out.npos;
    out += (plainKey ? entry.key : Quoted(entry.key)) + (entry.isArray ? " = [" : " = ");
    for (const Item& item : entry.items) {
      if (&item != entry.items.data()) out += ", ";
      out += item.quoted ? Quoted(item.text) : item.text;
    }
    out += entry.isArray ? "]\n" : "\n";
  }
  return out;
}
