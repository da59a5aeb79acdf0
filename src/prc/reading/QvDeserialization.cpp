/*
 * Reads the pieces that records of many kinds share: type codes, names, graphics, texts, and what
 * stands at the end of a record. Names and graphics can be given as a repetition of the one
 * before, so the reader carries the current ones along, and records must be read in file order.
 * Versions, schemas, contexts and coordinate systems come from the helper set by Initialize or
 * CreateLocal. Damage makes the reading methods return 0, and PrintLastError turns the error that
 * was set into a message for the user.
 */
#include "prc/reading/QvDeserialization.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvMessages.h"
#include "foundation/QvUnicode.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvPRCBaseName.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvKindTable.h"

// Whole records by their type code are read in QvRecordsByCode.cpp; QvFileReading.cpp reads
// headers and whole files.

QvDeserialization::~QvDeserialization() = default;

void QvDeserialization::Initialize(QvDeserializationHelper* helper, QvPRCAllBase* root) {
  m_helper = helper;
  m_root = root;
}

void QvDeserialization::CreateLocal(const QvDeserialization& other,
                                    QvDeserializationHelper* helper) {
  // Takes over the root and the load information only: position, current name and current graphics
  // are not shared.
  m_root = other.m_root;
  m_infoLoadFile = other.m_infoLoadFile;
  m_helper = helper;
}

QvModelFile* QvDeserialization::ModelFile() const {
  // A file structure answers the model file's run-time code too.
  const bool isModel = m_root && m_root->GetSerializationType2() == kPrcModelFile;
  return isModel ? static_cast<QvModelFile*>(m_root) : nullptr;
}

unsigned int QvDeserialization::FileVersion() const {
  return m_helper ? m_helper->Config().FileVersion() : 0;
}
unsigned int QvDeserialization::MinimalFileVersion() const {
  return m_helper ? m_helper->Config().MinimalFileVersion() : 0;
}
unsigned int QvDeserialization::UserDataFileVersion() const {
  return m_helper ? m_helper->Config().UserDataFileVersion() : 0;
}

void QvDeserialization::Flush() {
  QvgDeserialization::Flush();
  // Without this, a name or graphics marked as repeated behind a jump would take over those from
  // before it.
  m_currentName = QvString();
  m_currentGraphics = QvGraphics();
}

bool QvDeserialization::MustBreak() const {
  return qv_io_and_progress.break_flag && *qv_io_and_progress.break_flag != 0;
}

// What the caller and the user are told for each EReadError.
static const struct {
  EReaderError readerError;
  const wchar_t* key;
  const wchar_t* text;
} kReports[] = {
    {kReaderOk, nullptr, nullptr},
    {kReaderCorruptFile, L"STEP:2550", L"PRC file is corrupted\n"},
    {kReaderOutOfMemory, L"STEP:2551", L"Not enough memory to read PRC file\n"},
    {kReaderSystemFailure, L"STEP:2552", L"System error when reading file\n"},
    {kReaderCorruptFile, L"STEP:2553", L"Unexpected end of file\n"},
    {kReaderInflateFailure, L"STEP:2554", L"File decompression failed\n"},
    {kReaderCorruptFile, L"STEP:2555", L"Invalid password\n"},
    {kReaderOtherFailure, L"STEP:2556", L"Undocumented PRC read error\n"},
};

void QvDeserialization::PrintLastError() {
  if (LastError() == 0 || !m_infoLoadFile || MustBreak()) return;
  const int last = static_cast<int>(std::size(kReports)) - 1;
  // The error number is the row, so the order of the table matters. With its eight rows, error 4
  // takes the row for an unexpected end, while -1 or 50 take the last.
  const auto& report = kReports[LastError() < 0 ? last : std::min(LastError(), last)];
  m_infoLoadFile->SetReaderError(report.readerError);
  // Of a file that is too new the host tells the user itself.
  if (m_infoLoadFile->ReaderError() == kReaderFileTooNew || !m_infoLoadFile->TakeReport()) return;
  qv_io_and_progress.error(nullptr, vrel_gettxt(report.key, report.text));
}

int QvDeserialization::SeekToHelper(unsigned int index) {
  if (!m_helper) return -1;
  // The structures are listed in the helper of the whole file, so a helper of one structure goes
  // through its parent.
  const QvDeserializationHelper& file = m_helper->m_parent ? *m_helper->m_parent : *m_helper;
  const std::size_t count = file.m_fileStructures.size();
  if (index > count) return -1;
  // With three structures, 0 to 2 lead to them, 3 to the file itself, and 4 was refused above.
  const QvDeserializationHelper& target = index < count ? *file.m_fileStructures[index] : file;
  const QvTArray<unsigned int>& offsets = target.Information().StartOffsets();
  if (offsets.GetSize() == 0) return -1;  // no header was read
  Flush();
  return Seek(offsets[0], kSeekFromStart);
}

int QvDeserialization::get_id2(unsigned int* type, unsigned int expected) {
  static const struct {
    unsigned int code, type;
  } kinds[] = {
      {kPrcTess3D, kType3DTessData},
      {kPrcTess3DWire, kType3DWireTessData},
      {kPrcTessMarkup, kTypeMarkupTessData},
      {kPrcCartesianTransformation, kTypeCartesianTransformation3d},
      {kPrcEntityReference, kTypeStepEntityReference},
      {kPrcMarkupLinkedItem, kTypeMarkupLinkedItem},
      {kPrcModelFile, kTypeModelFile},
      {kPrcProductOccurence, kTypeProductOccurence},
      {kPrcPartDefinition, kTypePartDefinition},
      {kPrcView, kTypeView},
      {kPrcMarkup, kTypeMarkup},
      {kPrcMarkupLeader, kTypeMarkupLeader},
      {kPrcAnnotationItem, kTypeAnnotationItem},
      {kPrcAnnotationSet, kTypeAnnotationSet},
      {kPrcReferenceFrame, kTypeReferenceFrame},
  };
  unsigned int code = 0;
  if (!Read(code)) return 0;
  const auto* const kind = QvFindRow(kinds, code);
  // With `expected` 0 any type of the table will do; a code outside of it is damage either way.
  // `type` is written only on success.
  if (!kind || (expected != 0 && kind->type != expected)) return Fail();
  *type = kind->type;
  return 1;
}

int QvDeserialization::get_name(QvPRCBaseName& name) {
  bool same = false;
  if (!Read(same)) return 0;
  if (!same && !get_string(m_currentName)) return 0;
  // A repeated name costs one bit in the file, yet is charged with its full length, just as
  // stReadText charges one that is read.
  if (same && !theRecordBytes.Take(m_currentName.GetLength() * sizeof(wchar_t))) return Fail();
  name = QvPRCBaseName(m_currentName);
  return 1;
}

int QvDeserialization::get_graphics(QvGraphics& graphics) {
  bool same = false;
  if (!Read(same)) return 0;
  if (!same) {
    // Read apart, so that damaged graphics do not replace the current ones.
    QvGraphics read;
    if (!read.Deserialize2(this)) return 0;
    m_currentGraphics = read;
  }
  graphics = m_currentGraphics;
  return 1;
}

QvContextSerialData* QvDeserialization::CurrentContext() const {
  return m_helper ? m_helper->ContextHelper().CurData() : nullptr;
}

int QvDeserialization::get_coordinate_system(const QvCoordinateSystem*& system) {
  system = nullptr;
  unsigned int number = 0;
  if (!Read(number)) return 0;
  if (number == 0 || !m_helper || !thepStepSession) return 1;
  const QvTArray<int>& map = m_helper->CoordinateSystemMap();
  const auto& systems = thepStepSession->CoordSystems();
  // The file counts from 1, so number 2 is looked up at map[1]. A number without a system is no
  // damage: the caller gets null and the result 1.
  if (number > map.GetSize()) return 1;
  const int position = map[number - 1];
  if (position >= 0 && static_cast<unsigned int>(position) < systems.GetSize()) {
    system = systems[position];
  }
  return 1;
}

// Reads the length and the bytes of a text; `isNull` tells a missing one from an empty one.
static int stReadText(QvDeserialization& reader, std::string& bytes, bool& isNull) {
  bool present = false;
  if (!reader.Read(present)) return 0;
  isNull = !present;
  bytes.clear();
  if (!present) return 1;
  unsigned int length = 0;
  if (!reader.Read(length)) return 0;
  // The text grows as it arrives: the length may claim 4 GB.
  for (unsigned int i = 0; i < length; ++i) {
    unsigned int character = 0;
    if (!theRecordBytes.Take(sizeof(wchar_t)) || !reader.get_bits(8, &character)) {
      return reader.Fail();
    }
    bytes.push_back(static_cast<char>(character));
  }
  return 1;
}

int QvDeserialization::get_string(QvString& text) {
  std::string bytes;
  bool isNull = false;
  if (!stReadText(*this, bytes, isNull)) return 0;
  // Emptied only after the bytes were read, so a failure leaves the caller's text alone;
  // get_string_UTF8 clears its own first.
  text = QvString();
  if (!isNull) g_CopyUTF8ToQVString(bytes.c_str(), text);
  return 1;
}

int QvDeserialization::get_string_UTF8(std::unique_ptr<char[]>& text) {
  text = nullptr;
  std::string bytes;
  bool isNull = false;
  if (!stReadText(*this, bytes, isNull)) return 0;
  if (isNull) return 1;
  // The extra byte holds the closing zero, so an empty text is an array of one byte, while a
  // missing one stays null.
  text = std::make_unique<char[]>(bytes.size() + 1);
  std::memcpy(text.get(), bytes.c_str(), bytes.size() + 1);
  return 1;
}

static int stSkipBits(QvDeserialization& reader) {
  unsigned int bits = 0;
  if (!reader.Read(bits)) return 0;
  for (unsigned int skipped = 0; bits > 0; bits -= skipped) {
    // get_bits fills a single 32-bit word, so 70 bits go in steps of 32, 32 and 6.
    skipped = std::min(bits, 32u);
    unsigned int word = 0;
    if (!reader.get_bits(skipped, &word)) return reader.Fail();
  }
  return 1;
}

int QvDeserialization::SkipUserData(EUserData userData) {
  // Tolerated damage is no error of the file either.
  const int error = LastError();
  if (stSkipBits(*this)) return 1;
  if (userData == kUserDataRequired) return 0;
  // Only the error goes back to what it was; the reader stays where the skipping ended.
  SetLastError(error);
  return 1;
}

int QvDeserialization::EndRecord(unsigned int type, EUserData userData) {
  // New data lies before the user data, so the schema has to run first; when it fails, the user
  // data is not looked at.
  return CheckSchemaForNewData(type) && SkipUserData(userData);
}

int QvDeserialization::CheckSchemaForNewData(unsigned int type) {
  // Without a helper there are no schemas, which counts as damage. ExecuteRead of the schema
  // programs comes back here for parent types that the reader does not know.
  return m_helper && m_helper->SchemaMap().TreatNewData(type, this) ? 1 : Fail();
}
