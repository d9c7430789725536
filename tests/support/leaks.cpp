/// Asked by builds with sanitizers. The toolkit's offscreen platform never frees its screen,
/// nor what hangs on it.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libqoffscreen.so";
}
