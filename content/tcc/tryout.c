/* Compiles a circuit that a player wrote in C, and runs its first and its last routine. Whoever learns C writes stray
   pointers and endless loops, so this happens in a process of its own. The circuit may also have come with a stranger's
   module, so that process can't do any harm.

       tryout PROGRAM INCLUDES     a file, and the folder of the texts that it includes; whole paths

   What the compiler says comes out as it is, a line each. Lines of our own begin with "missing" (something that the
   program must define), "name" (of a parameter), "runs" (a routine that begins), "late" or "done". */
#define _GNU_SOURCE
#include <libtcc.h>

#include <errno.h>
#include <libgen.h>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <math.h>
#include <signal.h>
#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <ucontext.h>
#include <unistd.h>

#define COUNT(array) (sizeof (array) / sizeof *(array))

static TCCState* state;

static void logNothing (void) {}

/* Everything outside the program that it may call. The compiler itself calls the last three, for arrays and structs. */
static const struct
{
    const char* name;
    const void* address;
} hostFunctions[] = {
    { "strcmp", strcmp },
    { "malloc", malloc },
    { "free", free },
    { "sin", sin },
    { "cos", cos },
    { "logline", logNothing },
    { "logline1", logNothing },
    { "loglinef32", logNothing },
    { "loglinef64", logNothing },
    { "memset", memset },
    { "memcpy", memcpy },
    { "memmove", memmove },
};

static const char* find (const char* name)
{
    const char* const address = tcc_get_symbol (state, name);
    if (address == NULL)
        printf ("missing %s\n", name);
    return address;
}

static int isComplete (void)
{
    static const char* const routines[] = {
        "processMono",     "processStereo",      "hookUpInport",    "hookUpOutport", "getParameterDouble",
        "getParameterInt", "setParameterDouble", "setParameterInt", "start",         "stop"
    };
    static const char *const lists[] = { "g_pcAllDoubleParameters", "g_pcAllIntParameters" }, blanks[] = " \t\r\n";
    size_t found = 0;
    for (size_t i = 0; i < COUNT (routines); ++i)
        found += find (routines[i]) != NULL;
    for (size_t i = 0; i < COUNT (lists); ++i)
    {
        const char* names = find (lists[i]);
        if (names == NULL)
            continue;
        ++found;
        for (size_t length; (length = strcspn (names += strspn (names, blanks), blanks)) > 0; names += length)
            printf ("name %.*s\n", (int) length, names);
    }
    return found == COUNT (routines) + COUNT (lists);
}

/* What the compiler does about a fault of its program: it tells the line, and leaves tcc_run(). */
static void (*tellLine) (int, siginfo_t*, void*);

static void answerFault (int fault, siginfo_t* information, void* context)
{
    greg_t* const registers = ((ucontext_t*) context)->uc_mcontext.gregs;
    if (fault == SIGPROF)
        puts ("late");
    if (registers[REG_RIP] == 0) /* there was no function to call: the line that called it counts */
        registers[REG_RIP] = *(const greg_t*) registers[REG_RSP] - 1;
    registers[REG_RBP] = 0; /* else it looks for the callers, also among ours */
    tellLine (fault, information, context);
}

static void listenForFaults (void)
{
    static char room[1 << 16]; /* an endless recursion leaves none on the stack */
    const stack_t stack = { .ss_sp = room, .ss_size = sizeof room };
    sigaltstack (&stack, NULL);

    struct sigaction answer;
    sigaction (SIGSEGV, NULL, &answer);
    tellLine = answer.sa_sigaction;
    answer.sa_sigaction = answerFault;
    answer.sa_flags |= SA_ONSTACK;
    static const int faults[] = { SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGABRT, SIGPROF };
    for (size_t i = 0; i < COUNT (faults); ++i)
        sigaction (faults[i], &answer, NULL);
}

static void run (const char* routine)
{
    void (*const address) (void) = (void (*) (void)) tcc_get_symbol (state, routine);
    if (address == NULL)
        return;
    printf ("runs %s\n", routine);
    address();
}

/* Stands where other programs have their main(). */
static int tryOut (void)
{
    listenForFaults();
    if (isComplete())
    {
        run ("initProgram");
        run ("wrapupProgram");
        puts ("done");
    }
    return 0;
}

/* Of a message that begins with the files that include this one, only the last line counts. */
static void sayLine (void* stream, const char* message)
{
    const char* const last = strrchr (message, '\n');
    fprintf (stream, "%s\n", last != NULL ? last + 1 : message);
}

/* The time counts only while we work, so that a busy computer doesn't matter. */
static void setLimits (void)
{
    const struct itimerval time = { .it_value = { .tv_sec = 2 } };
    const struct rlimit memory = { 1 << 30, 1 << 30 }, noDump = { 0, 0 };
    setitimer (ITIMER_PROF, &time, NULL);
    setrlimit (RLIMIT_AS, &memory);
    setrlimit (RLIMIT_CORE, &noDump);
}

/* From here on this process can compute, write to those who started it, and end. Machine code could ask the system for
   anything else, under the numbers that its calls have for this architecture or for another one. */
static int confine (void)
{
#define LOAD(field) BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (struct seccomp_data, field))
#define SKIP(value, ifSame, ifNot) BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, value, ifSame, ifNot)
#define ANSWER(action) BPF_STMT (BPF_RET | BPF_K, action)
#define ALLOW(call) SKIP (SYS_##call, 0, 1), ANSWER (SECCOMP_RET_ALLOW)
    static struct sock_filter rules[] = {
        LOAD (arch),
        SKIP (AUDIT_ARCH_X86_64, 1, 0),
        ANSWER (SECCOMP_RET_ERRNO | EPERM),
        LOAD (nr),
        ALLOW (write),
        ALLOW (exit_group),
        ALLOW (brk), /* memory */
        ALLOW (mmap),
        ALLOW (mremap),
        ALLOW (munmap),
        ALLOW (mprotect),
        ALLOW (rt_sigaction), /* and faults */
        ALLOW (rt_sigprocmask),
        ALLOW (rt_sigreturn),
        ALLOW (sigaltstack),
        ANSWER (SECCOMP_RET_ERRNO | EPERM),
    };
    const struct sock_fprog filter = { COUNT (rules), rules };
    return prctl (PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl (PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
}

int main (int count, char** words)
{
    if (count != 3)
        return 2;
    setLimits();
    setvbuf (stdout, NULL, _IOLBF, 0);
    char* text = NULL;
    size_t size = 0;
    FILE* const file = fopen (words[1], "r");
    if (file == NULL || getdelim (&text, &size, 0, file) < 0 || chdir (words[2]) != 0)
        return 2;
    fclose (file);

    state = tcc_new();
    tcc_set_error_func (state, stdout, sayLine);
    tcc_set_options (state, "-g -nostdlib -nostdinc"); /* else it could call whatever this process can */
    tcc_set_output_type (state, TCC_OUTPUT_MEMORY);
    tcc_define_symbol (state, "tFLOAT", "double_huh"); /* the program itself says what this type is */
    char ours[4096];
    const int length = snprintf (ours, sizeof ours, "%s/include", dirname (words[0]));
    tcc_add_include_path (state, words[2]);
    tcc_add_sysinclude_path (state, ours);

    if (tcc_compile_string (state, text) != 0)
        return 1;
    for (size_t i = 0; i < COUNT (hostFunctions); ++i)
        tcc_add_symbol (state, hostFunctions[i].name, hostFunctions[i].address);
    tcc_add_symbol (state, "_start", tryOut);
    strcpy (ours + length - strlen ("include"), "libtcc1.a");
    if (tcc_add_file (state, ours) != 0)
        return 1;
    if (!confine())
    {
        puts ("tryout:0: error: it wasn't run, because this system can't keep it from doing harm");
        return 1;
    }
    tcc_run (state, 0, NULL); /* which also runs what the program has before its beginning and behind its end */
    return 0;
}
