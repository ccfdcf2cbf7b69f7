/// The game's languages: which texts it shows, and the names of the keys on this keyboard.
#pragma once

namespace LanguageSelect {
void LoadDatabase();  ///< The texts of the title record's language.
}
