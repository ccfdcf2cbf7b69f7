/*
 * Serves texts by number from database files. A file is checked when it is opened, and its texts
 * stay where they lie in its data; one hash table holds pointers to the texts of the current
 * database, the chain and the fallback. The table is rebuilt after each successful load, because
 * replacing databases leaves its pointers stale. Flags in the shared state watch over the order of
 * configuring, opening, loading and closing.
 */
#include "text/language.h"

#include <memory>
#include <utility>

#include "base/containers/database.h"
#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"

struct TEXT_DATABASE {
    DATABASE_ASSET* file;
    uint32_t rows, count;  ///< Where the table begins, and its length.
    TEXT_DATABASE* next;

    // Texts are handed out as pointers into the file's data, so none from this database may be
    // used afterwards.
    ~TEXT_DATABASE() { DATABASE_release(file); }
};

namespace {

constexpr uint32_t LANGUAGE_FLAG_CONFIGURED = 1, LANGUAGE_FLAG_OPENED = 2;

constinit struct {
    uint32_t flags;
    TEXT_DATABASE *current, *chain;
    TEXT_DATABASE* fallback;  ///< Searched last. None yet.
    HASHNAME_TABLE* strings;  ///< Of all databases.
    uint32_t loadCount;
} language{};

struct ROW { uint32_t identifier, offset; };

/// Calls `visit` with each identifier and its text until it answers true.
template<class VISIT>
void visitStrings(const TEXT_DATABASE& database, VISIT visit)
{
    auto* rows = static_cast<char*>(database.file->data) + database.rows;
    // The texts follow directly after the rows, and offsets count characters of two bytes. With 3
    // rows of 8 bytes, offset 5 lies 24 + 10 = 34 bytes behind the first row.
    char* pool = rows + sizeof(ROW) * database.count;
    ByteReader in(rows, sizeof(ROW) * database.count);
    for (uint32_t i = 0; i < database.count; ++i) {
        const ROW row = in.read<ROW>();
        if (visit(row.identifier, pool + sizeof(char16_t) * row.offset))
            return;
    }
}

/// Identifiers follow each other closely. Spread over the table, a search for a missing one ends soon.
HASHNAME makeKey(uint32_t identifier)
{
    // The product wraps at 32 bits, but an odd factor keeps different identifiers apart: 1 gives
    // 0x9E3779B1 and 2 gives 0x3C6EF362.
    return HASHNAME(identifier * 0x9E3779B1);
}

/// False when a text would lie outside the file.
bool findRows(TEXT_DATABASE* database)
{
    constexpr uint32_t COUNT_OFFSET = 28, HEADER_SIZE = 36;
    const DATABASE_ASSET* file = database->file;
    ByteReader in(file->data, file->size);
    in.seek(COUNT_OFFSET);
    database->count = in.read<uint32_t>();
    // The number read here counts four-byte entries between the header and the rows: with 10 of
    // them the rows begin at 36 + 40 = 76. In 64 bits a huge number cannot wrap round to a small
    // offset.
    const uint64_t rows = HEADER_SIZE + sizeof(uint32_t) * uint64_t{in.read<uint32_t>()};
    in = in.part(rows, sizeof(ROW) * uint64_t{database->count});
    // This has to come before the subtraction below, which needs the table to end within the file.
    if (!in.ok())
        return false;
    database->rows = static_cast<uint32_t>(rows);
    const uint64_t pool = rows + in.size();
    for (uint32_t i = 0; i < database->count; ++i) {
        // Dividing the room avoids an overflow in multiplying the offset. Ten bytes of texts allow
        // offsets 0 to 5, where 5 is an empty text at the added terminator.
        if (in.read<ROW>().offset > (file->size - pool) / sizeof(char16_t))
            return false;
    }
    return true;
}

std::unique_ptr<TEXT_DATABASE> LANGUAGE_openDatabase(const char* name)
{
    // A damaged last text ends there, also when half a character is left of it.
    constexpr int32_t TERMINATOR = 3;
    // With 11 bytes of texts, the last half character is completed by one added byte, and the two
    // others end the text.
    DATABASE_ASSET* file =
        DATABASE_load(DATABASE_get(), name, 0, FILEFLAG_IGNOREASSERTS, nullptr, TERMINATOR);
    if (!file) {
        DEBUG_printf("LANGUAGE_loadDatabase: '%s' is missing or empty\n", name);
        return nullptr;
    }
    // From here on, leaving the function without success releases the file.
    std::unique_ptr<TEXT_DATABASE> database(new TEXT_DATABASE{.file = file});
    if (findRows(database.get()))
        return database;
    DEBUG_printf("LANGUAGE_loadDatabase: '%s' is damaged\n", name);
    return nullptr;
}

/// The first text of an identifier counts.
void addStrings(const TEXT_DATABASE* database)
{
    visitStrings(*database, [](uint32_t identifier, char* string) {
        language.strings->Add(makeKey(identifier), string);
        return false;
    });
}

void indexStrings()
{
    // The order of adding is the order of precedence: an identifier in both the current database
    // and the chain gives the current one's text.
    language.strings->Resize(0);
    if (language.current)
        addStrings(language.current);
    for (const TEXT_DATABASE* database = language.chain; database; database = database->next)
        addStrings(database);
    if (language.fallback)
        addStrings(language.fallback);
}

void LANGUAGE_freeDatabase(TEXT_DATABASE* database)
{
    delete database;
}

void LANGUAGE_freeCurrent()
{
    LANGUAGE_freeDatabase(std::exchange(language.current, nullptr));
}

void LANGUAGE_freeFallback()
{
    LANGUAGE_freeDatabase(std::exchange(language.fallback, nullptr));
}

void LANGUAGE_freeChain()
{
    // The next database is read and made the head before the first is deleted.
    while (language.chain)
        LANGUAGE_freeDatabase(std::exchange(language.chain, language.chain->next));
}

void LANGUAGE_freeAll()
{
    LANGUAGE_freeCurrent();
    LANGUAGE_freeChain();
    LANGUAGE_freeFallback();
}

}  // namespace

void LANGUAGE_config()
{
    DEBUG_require(!(language.flags & LANGUAGE_FLAG_CONFIGURED), "!(language.flags & LANGUAGE_FLAG_CONFIGURED)",
                  "LANGUAGE_config() called when module already configured\n");
    // Overwriting the state of an open module would lose its table and databases, so this check
    // ends the call, while the one above only reports.
    if (!DEBUG_require(!(language.flags & LANGUAGE_FLAG_OPENED), "!(language.flags & LANGUAGE_FLAG_OPENED)",
                       "LANGUAGE_config() called when module already opened\n"))
        return;
    language = {.flags = LANGUAGE_FLAG_CONFIGURED};
}

void LANGUAGE_open()
{
    if (!DEBUG_require(language.flags & LANGUAGE_FLAG_CONFIGURED, "language.flags & LANGUAGE_FLAG_CONFIGURED") ||
        !DEBUG_require(!(language.flags & LANGUAGE_FLAG_OPENED), "!(language.flags & LANGUAGE_FLAG_OPENED)"))
        return;
    language.flags |= LANGUAGE_FLAG_OPENED;
    language.strings = new HASHNAME_TABLE;
}

void LANGUAGE_close()
{
    DEBUG_require(language.flags & LANGUAGE_FLAG_CONFIGURED, "language.flags & LANGUAGE_FLAG_CONFIGURED",
                  "LANGUAGE_close() called when module hasn't been configured\n");
    DEBUG_require(language.flags & LANGUAGE_FLAG_OPENED, "language.flags & LANGUAGE_FLAG_OPENED",
                  "LANGUAGE_close() called when module hasn't been opened\n");
    LANGUAGE_freeAll();
    delete language.strings;
    // The configured flag goes as well, so LANGUAGE_config is needed before the next opening.
    language = {};
}

TEXT_DATABASE* LANGUAGE_loadDatabase(const char* name, bool replace)
{
    if (!DEBUG_require(language.flags & LANGUAGE_FLAG_OPENED, "language.flags & LANGUAGE_FLAG_OPENED"))
        return nullptr;
    // The file is opened before anything is freed, so a failure leaves the old texts in place.
    TEXT_DATABASE* database = LANGUAGE_openDatabase(name).release();
    if (!database)
        return nullptr;
    // After a replacement the table points into freed databases until indexStrings has run, so no
    // text may be looked up in between.
    if (replace) {
        LANGUAGE_freeCurrent();
        LANGUAGE_freeChain();
        language.current = database;
    } else {
        TEXT_DATABASE** end = &language.chain;
        while (*end)
            end = &(*end)->next;
        *end = database;
    }
    indexStrings();
    // Chaining counts, too, since a text that was missing may now exist.
    ++language.loadCount;
    return database;
}

uint32_t LANGUAGE_getLoadCount()
{
    return language.loadCount;
}

const char16_t* LANGUAGE_getString(int32_t identifier)
{
    if (const char16_t* string = LANGUAGE_findString(identifier)) [[likely]]
        return string;
    static constexpr char16_t NOT_FOUND[] = u"Error: String not Found";
    DEBUG_expect(false, "string", "Can't find string with ID(%d) in text database\n", identifier);
    return NOT_FOUND;
}

const char16_t* LANGUAGE_findString(int32_t identifier, const TEXT_DATABASE* database)
{
    if (!language.strings)
        return nullptr;
    // The table does not tell which database a text came from, so a single one is walked row by
    // row, up to the first match.
    if (database) {
        const void* found = nullptr;
        visitStrings(*database, [&](uint32_t listed, const char* string) {
            found = listed == static_cast<uint32_t>(identifier) ? string : nullptr;
            return found != nullptr;
        });
        return static_cast<const char16_t*>(found);
    }
    return static_cast<const char16_t*>(language.strings->Locate(makeKey(static_cast<uint32_t>(identifier))));
}
