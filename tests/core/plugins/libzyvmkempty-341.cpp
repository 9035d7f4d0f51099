// A kernel that exports nothing.
