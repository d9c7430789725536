// The library consists of the folders beside this file; a static library needs
// at least one source of its own.
