/// Asked by builds with sanitizers. The toolkit's offscreen platform never frees its screen,
/// nor what hangs on it, and exceptions that pass its event loop leave a guard of 16 bytes behind.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libqoffscreen.so\n"
           "leak:QtSharedPointer::ExternalRefCountData::getAndRef";
}
