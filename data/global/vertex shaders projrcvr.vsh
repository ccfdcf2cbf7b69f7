// No program yet.
