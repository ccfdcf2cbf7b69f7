/// What the game and the level editor tell each other: window messages with packets of bytes.
///
///     QVN_EDITOR_PACKET packet(QVN_EDITOR::SELECTED);
///     packet.SetEntityData(*crate);
///     packet.Send();
#pragma once
#include <string>
#include <string_view>

class CELL;
class ENTITY;

namespace QVN_EDITOR {
/// The same numbers mean the same in both directions, as far as that makes sense.
enum COMMAND : uint32_t {
    SELECTED = 1,  ///< To the game: select what is nearest to the cursor.
    CREATED,
    DRAG,
    DELETED,
    CHANGED,  ///< To the game: make the entity anew, from a text.
    GO_TO_ENTITY,
    SELECT_BY_NAME,
    LOAD_LEVEL,
    RELOAD_LEVEL,
    PAUSE,
    PAUSE2,
    GO_TO_CELL,
    LEVEL_INFO,
    PLAYER_CELL,
    CELL_INFO,
    CONSOLE_LINE,
    CONSOLE_REPLY,
    AI_LOGIC,  ///< To the editor: the file that the AI keys name.
    AI_SETTINGS,
    AI_LOGIC_OVERRIDE
};

void RegisterMessages();  ///< Receives them from now on. Once in the program's life.
void RunKeptOrders();     ///< Those that came while a level was loading. Once a frame.
void SendConsoleCommandReply(const char* text);
}  // namespace QVN_EDITOR

class QVN_EDITOR_PACKET
{
public:
    explicit QVN_EDITOR_PACKET(QVN_EDITOR::COMMAND command);
    // Each command has its kind of data, if any.
    void SetEntityData(const ENTITY& entity);
    void SetLevelData();
    void SetCellData(CELL* cell);  ///< Null: an empty record.
    void SetText(std::string_view text) { m_text = text; }
    /// One more of a list: as a line at its end, or else between the others, in their order.
    void AddText(std::string_view text, bool appends);
    void Send() const;  ///< Returns when the editor has read it.

private:
    enum DATA { DATA_NONE, DATA_OBJ, DATA_LEVEL, DATA_CELL };

    void AddField(std::string_view text, size_t size);
    void AddNumber(int32_t number);

    uint32_t m_command;
    DATA m_data;
    std::string m_block, m_text;
};
