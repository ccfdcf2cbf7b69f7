// A library that knows nothing of the program and its memory, as graphics drivers do.
char* STRANGER_allocate(unsigned long size)
{
    char* memory = new char[size];
    *memory = 0;  // or else `new` would return straight to our caller, and seem to be called from there
    return memory;
}

void STRANGER_release(char* memory)
{
    delete[] memory;
}
