// A plug-in that never gets through being loaded. The name under which it is installed says how it fails.

#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <unistd.h>

extern "C" __attribute__ ((visibility ("default"))) bool ModuleEntry (void*)
{
    Dl_info here{};
    dladdr (reinterpret_cast<void*> (&ModuleEntry), &here);
    if (here.dli_fname != nullptr && std::strstr (here.dli_fname, "Hangs") != nullptr)
        for (;;)
            sleep (60);
    std::abort();
}
