/// Stands in for the tasks of a level: there are none.
#pragma once

class OBJECTIVE
{
public:
    static OBJECTIVE* FindByName(const char*) { return nullptr; }
    void RunOutcome() {}
};
