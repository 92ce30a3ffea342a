# What ./run and ./test share: a word on each step, the packages, the build.

cd "$(dirname "${BASH_SOURCE[0]}")/.."

say() { printf '\n== %s\n' "$*"; }
stop() { printf '\n%s\n' "$*" >&2; exit 1; }
interrupted() { printf '\nInterrupted. The same command goes on from here.\n' >&2; exit 130; }
trap interrupted INT

[ "$(uname -m)" = x86_64 ] \
    || stop "Corvane needs an x86-64 processor, and can't be built for this one, which calls itself $(uname -m)."

# The systems whose packages fit.
debian=$(cut -d . -f 1 /etc/debian_version 2>/dev/null)
[[ $debian == 1[23] ]] \
    || stop "Corvane is built on Debian 12 or 13. This is $(. /etc/os-release; echo "${PRETTY_NAME-another system}"), whose packages may not fit."

[ "$(id -u)" != 0 ] || [ "${SUDO_USER:-root}" = root ] \
    || stop "Please start this without sudo. It asks for your password where it has to, and you can't build on what root built."

# Nor on what any other user built.
place=$PWD/build
mkdir -p build 2>/dev/null || place=$PWD
foreign=$(find "$place" ! -user "$(id -u)" ! -writable ! -type l -print -quit 2>/dev/null)
[ -z "$foreign" ] || stop "Nothing can be built here, since $foreign belongs to $(stat -c %U "$foreign"). This makes it yours:
sudo chown -R $(id -un) $(printf %q "$place")"

# Debian packages that building, playing and testing need.
packages=(
    build-essential cmake ninja-build ccache pkg-config python3 libasound2-dev libjack-jackd2-dev
    libfreetype-dev libflac-dev libvorbis-dev libogg-dev libopusfile-dev libmpg123-dev libpng-dev libjpeg-dev zlib1g-dev
    libx11-dev libxext-dev libxinerama-dev libxrandr-dev libxcursor-dev libngspice0 libngspice0-dev tcc libtcc-dev
    libeigen3-dev libcurl4-openssl-dev xdg-utils fonts-dejavu-core fonts-inter libharfbuzz-dev fonts-apropal
    fonts-bebas-neue fonts-blankenburg fonts-comfortaa fonts-dancingscript fonts-droid-fallback fonts-f500 fonts-havana
    fonts-kaushanscript fonts-le-murmure fonts-league-spartan fonts-leckerli-one fonts-lobstertwo fonts-roboto-slab
    fonts-routed-gothic fonts-solide-mirage fonts-train fonts-ubuntu-title fonts-unifont fonts-urw-base35
    fonts-yanone-kaffeesatz fonts-yusei-magic libgtest-dev libbenchmark-dev libfftw3-dev libzita-convolver-dev xvfb
    xauth groff opus-tools espeak-ng locales)
[ "$debian" != 12 ] || packages+=(juce-modules-source) # unpack_juce brings it to others

# install_packages [package ...]   and those that are named besides
install_packages() {
    packages+=("$@")
    find_missing
    [ ${#missing[@]} -gt 0 ] || return 0

    say "Installing ${#missing[@]} Debian packages: ${missing[*]}"
    command -v apt-get >/dev/null || stop "This system has no apt-get: please install the packages named above by hand."
    [ "$(id -u)" = 0 ] || { command -v sudo >/dev/null && { sudo -n true 2>/dev/null || sudo -v; }; } \
        || stop "Installing them needs root rights. As root, type:
apt-get update && apt-get install --no-install-recommends ${missing[*]}"

    # Where only the source of some other program fails, everything can be installed all the same.
    local unlisted=
    as_root apt-get update -q -o APT::Update::Error-Mode=any \
        || unlisted="The lists of packages could not be fetched, either: is there a network? "
    # After a power cut, say, nothing is installed until what was unpacked is set up.
    [ -z "$(ls /var/lib/dpkg/updates)" ] || as_root dpkg --configure -a
    # A desktop may just be installing its own updates.
    as_root apt-get install -y -q -o DPkg::Lock::Timeout=600 --no-install-recommends "${missing[@]}"
    find_missing
    [ ${#missing[@]} = 0 ] || stop "${#missing[@]} packages are still missing: the lines above say why. \
${unlisted}Run the same command again to go on."
}

find_missing() {
    missing=()
    local package
    for package in "${packages[@]}"; do
        [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
}

# Neither sudo nor apt-get tells that Ctrl-C was pressed while packages were unpacked.
as_root() {
    local root=()
    [ "$(id -u)" = 0 ] || root=(sudo)
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive bash -c 'trap "exit 130" INT; "$@"' - "$@"
    local result=$?
    [ $result != 130 ] || interrupted
    return $result
}

# JUCE 8 can't read the typefaces of skins. Where the system has no JUCE 7, that of Debian 12 is unpacked beside the
# build. It comes from the mirror that the system uses, and apt checks who made it.
unpack_juce() {
    [ "$debian" != 12 ] && [ ! -d build/juce ] || return 0
    say "Fetching JUCE 7 from the packages of Debian 12"
    local own=$PWD/build/juce.new mirror apt package
    rm -rf "$own"
    mkdir -p "$own"/{lists,archives}/partial
    # Other makers' sources are called "stable", too.
    mirror=$(apt-get indextargets --format '$(ORIGIN) $(CODENAME) $(REPO_URI)' \
        | awk '$1 == "Debian" && $2 == "trixie" { uri = $3 } END { print uri }')
    echo "deb [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] $mirror bookworm main" > "$own/sources.list"
    apt=(apt-get -q -o Dir::Etc::SourceList="$own/sources.list" -o Dir::Etc::SourceParts=-
        -o Dir::State::Lists="$own/lists" -o Dir::Cache="$own" -o Acquire::Languages=none)
    (cd "$own" && "${apt[@]}" update && "${apt[@]}" download juce-modules-source{,-data}/bookworm) \
        || stop "JUCE 7 can't be fetched: the lines above say why. Run the same command again to go on."
    for package in "$own"/*.deb; do dpkg-deb -x "$package" "$own" || stop "JUCE 7 can't be unpacked: see above."; done
    sed -i 's|"/usr/|"${CMAKE_CURRENT_LIST_DIR}/../../../../|' "$own"/usr/lib/*/cmake/JUCE-*/*.cmake
    mv "$own/usr" build/juce
    rm -rf "$own"
}

# A compiler takes up to a gigabyte. Few may be free, or allowed to the container that this runs in.
count_compilers() {
    local kind group limits=()
    while IFS=: read -r _ kind group; do
        limits+=("/sys/fs/cgroup/$kind"{,"$group"}/memory.{max,limit_in_bytes})
    done < /proc/self/cgroup
    {
        awk '/^MemAvailable:/ { print 1024 * $2 }' /proc/meminfo
        cat "${limits[@]}" 2>/dev/null
    } | awk -v most=$(($(nproc) + 2)) \
        '/^[0-9]/ && $1 < most * 2^30 { most = int ($1 / 2^30) } END { print most < 1 ? 1 : most }'
}

# Without this the compiler cache keeps nothing that uses precompiled headers.
export CCACHE_SLOPPINESS=pch_defines,time_macros

# build PRESET FOLDER [target ...]
build() {
    local preset=$1 folder=$2
    shift 2
    mkdir -p "$folder" && exec 9> "$folder/lock" || stop "$PWD/$folder can't be written: see above."
    flock --nonblock 9 || { say "Waiting for the build that is running here"; flock 9; }
    say "Building (the first time takes 10 to 25 minutes, and an interrupted build goes on where it was)"
    unpack_juce
    local home="" fresh=()
    [ ! -e "$folder/CMakeCache.txt" ] || home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt")
    [ -z "$home" ] || [ "$home" -ef . ] || fresh=(--fresh) # this checkout was moved or copied
    cmake --preset "$preset" "${fresh[@]}" > "$folder/configure.log" 2>&1 || { tail -n 20 "$folder/configure.log" >&2; stop "The build could not be set up: see above."; }
    ninja -C "$folder" -j "$(count_compilers)" "$@" || stop "The build failed: the first error above says where."
    exec 9>&-
}
