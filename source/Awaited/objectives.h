/// The tasks of a level: not built yet, so there are none.
#pragma once

class OBJECTIVE
{
public:
    static OBJECTIVE* FindByName(const char*) { return nullptr; }
    void RunOutcome() {}
};
