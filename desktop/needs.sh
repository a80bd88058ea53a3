# Functions for the scripts that build the game: "play", "ship" and the tests. They check what the machine needs. If
# packages are missing, root installs them with apt; other users see the command that installs them.

export DOTNET_CLI_TELEMETRY_OPTOUT=1 DOTNET_NOLOGO=1 DOTNET_SKIP_WORKLOAD_INTEGRITY_CHECK=1
# The SDK writes plain English and needs no library for other languages.
export DOTNET_SYSTEM_GLOBALIZATION_INVARIANT=1 DOTNET_CLI_UI_LANGUAGE=en
# Without this setting, .NET observes the methods of the compiler while they run, to optimise them better. A build ends before
# that saves time.
export DOTNET_TieredPGO=0

# The folder for all output. Make the path absolute, because each project would add a relative path to its own folder.
out=${KESTRUN_OUT:-$PWD/out}
[[ $out = /* ]] || out=$PWD/$out
export KESTRUN_OUT=$out

# Each row has a file that the game or its build needs, and the Debian package that contains it. On newer systems the
# names with an asterisk end in "t64".
LIBRARIES="
/etc/ssl/certs/ca-certificates.crt ca-certificates
libssl.so.3       libssl3*
libGL.so.1        libgl1
libX11.so.6       libx11-6
libXcursor.so.1   libxcursor1
libXi.so.6        libxi6
libXinerama.so.1  libxinerama1
libXrandr.so.2    libxrandr2
libasound.so.2    libasound2*
liblua5.3.so.0    liblua5.3-0
lua/5.3/cjson.so  lua-cjson
lua/5.3/lpeg.so   lua-lpeg
dri/swrast_dri.so libgl1-mesa-dri
"

need_output() {
    if ! mkdir -p "$out" 2>/dev/null || [ ! -w "$out" ]; then
        echo "Can't write to the output folder $out. To use another folder, run: KESTRUN_OUT=~/kestrun $0" >&2
        return 1
    fi
    # The SDK, the packages, the keys for updates and the saved heroes need a home folder. Some build servers have none
    # that can be written to, so create one.
    export HOME=${HOME:-~}
    if [ ! -w "$HOME" ]; then
        export HOME=$out/home
        mkdir -p "$HOME"
    fi
}

has_sdk() { dotnet --list-sdks 2>/dev/null | grep -q '^10\.'; }

need_sdk() {
    # Microsoft's script installs the SDK in this folder. DOTNET_ROOT is the folder where programs look for the .NET
    # runtime.
    local own=$HOME/.dotnet fetch="curl -fsSL"
    if ! has_sdk && [ -x "$own/dotnet" ]; then export DOTNET_ROOT=$own PATH=$own:$PATH; fi
    if has_sdk; then return; fi

    if command -v apt-cache >/dev/null; then
        # A new system has no list of the available packages yet.
        if [ "$(id -u)" = 0 ]; then apt-get -o DPkg::Lock::Timeout=300 update -qq </dev/null || true; fi
        if apt-cache show dotnet-sdk-10.0 >/dev/null 2>&1; then
            need_libraries "dotnet/sdk/10.* dotnet-sdk-10.0"
            return
        fi
    fi
    if ! command -v curl >/dev/null && command -v wget >/dev/null; then fetch="wget -qO-"; fi
    echo "The .NET SDK 10 is missing. To install it in $own, run:" >&2
    echo "$fetch https://dot.net/v1/dotnet-install.sh | bash -s -- --channel 10.0" >&2
    return 1
}

# Prints the missing packages. The argument has rows like LIBRARIES.
missing_packages() {
    local file package suffix=
    if compgen -G "/var/lib/dpkg/info/*t64*.list" >/dev/null; then suffix=t64; fi
    while read -r file package; do
        [ -n "$file" ] || continue
        compgen -G "/usr/lib/$file" >/dev/null || compgen -G "/usr/lib/*/$file" >/dev/null ||
            command -v "$file" >/dev/null || [ -e "$file" ] || echo "${package/\*/$suffix}"
    done <<<"$1"
}

need_libraries() {
    [ "$(uname)" = Linux ] || return 0
    local missing
    missing=$(missing_packages "$1" | xargs)
    [ -n "$missing" ] || return 0
    if [ "$(id -u)" != 0 ] || ! command -v apt-get >/dev/null; then
        echo "Some system packages are missing. To install them, run:" >&2
        echo "sudo apt-get update && sudo apt-get install -y --no-install-recommends $missing" >&2
        return 1
    fi

    echo "Installing $missing"
    # A new system often installs its own updates at this time, so wait until apt is free.
    local apt=(apt-get -o DPkg::Lock::Timeout=300)
    # Ignore errors: if a package source can't be reached, the missing packages may still come from another one.
    "${apt[@]}" update -qq </dev/null || true
    if ! missing=$(DEBIAN_FRONTEND=noninteractive "${apt[@]}" install -y --no-install-recommends $missing </dev/null 2>&1); then
        echo "$missing" >&2
        return 1
    fi
}

# The game's name is in an XML file. A bare "&" there makes all projects unreadable, and the SDK's message doesn't say how to
# correct it.
need_readable_name() {
    local file=Directory.Build.props line
    line=$(sed -nE 's/&([a-z]+|#x?[0-9a-fA-F]+);//g; /<Product>.*&/=' "$file")
    [ -n "$line" ] || return 0
    echo "$file, line $line: in the game's name, write \"&amp;\" instead of \"&\"." >&2
    return 1
}

game_name() { dotnet msbuild desktop -getProperty:Product -nologo; }

# Builds a project and everything that it depends on, in the configuration for players.
build() { dotnet msbuild "$1" -restore -property:Configuration=Release -verbosity:quiet -nologo "${@:2}"; }
