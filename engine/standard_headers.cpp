// Nothing: the build wants a file to read the standard headers for.
