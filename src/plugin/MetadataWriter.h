#pragma once

#include <deque>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/QvBudget.h"
#include "host/scene/e3_var.h"
#include "plugin/NodeNames.h"

class QvArrayOfModellerAttributes;
class QvModellerAttribute;
class QvPRCAllBase;
class e3_NODE;

/// Copies the attributes of entities to their nodes: most as metadata under "Basic", and those that
/// tell where a part lies on the earth as parameters.  A part may have a thousand attributes and
/// show in a hundred thousand places, so what shows of them is found out once.
///
///     MetadataWriter metadata;
///     metadata.Limit(fileSize);
///     metadata.Write(node, entity);
class MetadataWriter {
 public:
  /// From now on nodes get no more than a file of that size may ask for.
  void Limit(unsigned long long fileSize);

  /// False when the host refused any of them.
  bool Write(e3_NODE& node, const QvPRCAllBase& entity);

  unsigned int EntryCount() const { return m_entries; }  // on all nodes
  bool HasLeftOut() const { return m_hasLeftOut || m_longTitles.HasLeftOut(); }

 private:
  /// What shows of one attribute, or of all in a list together.
  struct Shown {
    void Add(const QvModellerAttribute& attribute, NodeNames& longTitles);
    void AddParameter(int parameter, const QvModellerAttribute& attribute);
    void Measure();

    unsigned int title = 0;  // its number
    e3_var basic;            // an object, or void
    std::vector<std::pair<int, std::string>> parameters;
    unsigned long long size = 0;  // of `basic` in entries: a long text counts as several
  };
  struct List {
    std::vector<Shown> shown;
    std::unordered_set<unsigned int> titles;  // of an occurrence; also of attributes without values
    bool hasMetadata = false;                 // perhaps without values
  };
  /// A node, and what it has so far.
  struct Target {
    e3_NODE& node;
    e3_var basic;
    unsigned long long room = 0;  // of its entries, as far as no others have taken it over
    bool hasAccepted = true;
  };

  const List& Find(const QvArrayOfModellerAttributes& attributes, bool isOfOccurence);
  void Read(const QvArrayOfModellerAttributes& attributes, bool isOfOccurence, List& list);
  void Write(Target& target, const List& list, const std::vector<const List*>& nearer);
  void Write(Target& target, const Shown& shown);

  std::unordered_map<std::wstring, unsigned int> m_titles;  // their numbers
  // Most lists are asked for once, and live as long as their node is written.
  std::deque<List> m_lists;
  std::unordered_set<const QvArrayOfModellerAttributes*> m_asked;
  std::unordered_map<const QvArrayOfModellerAttributes*, List> m_keptLists;
  unsigned long long m_kept = 0;  // their size
  NodeNames m_longTitles;         // that several entries repeat
  QvBudget m_room;                // for what nodes get, in entries
  QvBudget m_work;                // for what takes time alone
  unsigned int m_entries = 0;
  bool m_hasLeftOut = false;
};
