// The library consists of the folders beside this file; it needs a source of its own.
