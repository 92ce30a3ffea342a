#include "common/childprocess.h"

#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

ChildProcess::~ChildProcess()
{
    isRunning(); // else the system keeps its end for us
    if (output >= 0)
        close (output);
}

juce::Result ChildProcess::start (const juce::StringArray& words)
{
    int ends[2];
    if (pipe2 (ends, O_CLOEXEC) != 0)
        return juce::Result::fail (std::strerror (errno));
    output = ends[0];

    // It gets nothing of ours but the pipe: neither the sound card nor the pipes of others.
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init (&files);
    posix_spawn_file_actions_addopen (&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_adddup2 (&files, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_adddup2 (&files, ends[1], STDERR_FILENO);
    posix_spawn_file_actions_addclosefrom_np (&files, STDERR_FILENO + 1);

    // Signals reach it, whatever this thread thinks of them.
    posix_spawnattr_t attributes;
    posix_spawnattr_init (&attributes);
    sigset_t none;
    sigemptyset (&none);
    posix_spawnattr_setsigmask (&attributes, &none);
    posix_spawnattr_setflags (&attributes, POSIX_SPAWN_SETSIGMASK);

    std::vector<char*> arguments;
    for (const auto& word : words)
        arguments.push_back (const_cast<char*> (word.toRawUTF8()));
    arguments.push_back (nullptr);
    const int error = posix_spawn (&process, arguments[0], &files, &attributes, arguments.data(), environ);

    posix_spawnattr_destroy (&attributes);
    posix_spawn_file_actions_destroy (&files);
    close (ends[1]);
    isOver = error != 0;
    return error == 0 ? juce::Result::ok()
                      : juce::Result::fail (words[0] + ": " + juce::String (std::strerror (error)));
}

int ChildProcess::read (char* buffer, int size, int milliseconds)
{
    if (output < 0)
    {
        juce::Thread::sleep (milliseconds);
        return 0;
    }

    pollfd ready{ output, POLLIN, 0 };
    if (poll (&ready, 1, milliseconds) <= 0)
        return 0;
    const auto count = ::read (output, buffer, (size_t) size);
    if (count > 0)
        return (int) count;
    if (count == 0) // nobody will write any more, though the program may still run
        close (std::exchange (output, -1));
    return 0;
}

bool ChildProcess::isRunning()
{
    takeEnd (WNOHANG);
    return process > 0 && !isOver;
}

void ChildProcess::kill()
{
    if (!isRunning())
        return;
    ::kill (process, SIGKILL);
    takeEnd (0);
}

void ChildProcess::takeEnd (int options)
{
    if (process <= 0 || isOver)
        return;
    int status = 0;
    const auto ended = waitpid (process, &status, options);
    isOver = ended == process || (ended < 0 && errno == ECHILD); // a host may take all ends for itself
    wasContent = ended == process && WIFEXITED (status) && WEXITSTATUS (status) == 0;
}
