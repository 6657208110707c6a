// The build with sanitizers also serves programs that are built without them. Such a program
// loads the address sanitizer after other libraries, which it refuses unless told otherwise, and
// its own allocations are not seen, so what they hold would pass for lost.
#ifdef __SANITIZE_ADDRESS__
extern "C" const char* __asan_default_options() {
  return "verify_asan_link_order=0:detect_leaks=0";
}
#endif
