/* The compiler comes as code that can't reach another library's variables directly: these stand in for them. */
#include <stdio.h>
#include <unistd.h>

FILE *tcc_stdin, *tcc_stdout, *tcc_stderr;
char** tcc_environ;

__attribute__ ((constructor)) static void takeStreams (void)
{
    tcc_stdin = stdin;
    tcc_stdout = stdout;
    tcc_stderr = stderr;
    tcc_environ = __environ;
}
