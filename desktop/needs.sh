# Sourced by the scripts that build: what they need of the machine, and how they do it. Missing packages are installed with apt by
# whoever may, and named to anybody else.

export DOTNET_CLI_TELEMETRY_OPTOUT=1 DOTNET_NOLOGO=1 DOTNET_SKIP_WORKLOAD_INTEGRITY_CHECK=1
# The SDK writes plain English and needs no library for other languages.
export DOTNET_SYSTEM_GLOBALIZATION_INVARIANT=1 DOTNET_CLI_UI_LANGUAGE=en

# All output lies here. Each project would take a relative path for its own.
out=${KESTRUN_OUT:-$PWD/out}
[[ $out = /* ]] || out=$PWD/$out
export KESTRUN_OUT=$out

# What to look for, and the Debian package that has it. Newer systems call those with an asterisk "…t64".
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
        echo "Nothing can be written to $out. This puts it elsewhere: KESTRUN_OUT=~/kestrun $0" >&2
        return 1
    fi
    # The SDK, packages, keys and heroes want a home. Where there is none to write to, as on some build servers, they get one.
    export HOME=${HOME:-~}
    if [ ! -w "$HOME" ]; then
        export HOME=$out/home
        mkdir -p "$HOME"
    fi
}

has_sdk() { dotnet --list-sdks 2>/dev/null | grep -q '^10\.'; }

need_sdk() {
    # Where its makers' script puts it. Programs look there for what they run on.
    local own=$HOME/.dotnet fetch="curl -fsSL"
    if ! has_sdk && [ -x "$own/dotnet" ]; then export DOTNET_ROOT=$own PATH=$own:$PATH; fi
    if has_sdk; then return; fi

    if command -v apt-cache >/dev/null; then
        # A new system doesn't know yet what there is.
        if [ "$(id -u)" = 0 ]; then apt-get -o DPkg::Lock::Timeout=300 update -qq </dev/null || true; fi
        if apt-cache show dotnet-sdk-10.0 >/dev/null 2>&1; then
            need_libraries "dotnet/sdk/10.* dotnet-sdk-10.0"
            return
        fi
    fi
    if ! command -v curl >/dev/null && command -v wget >/dev/null; then fetch="wget -qO-"; fi
    echo "The .NET SDK 10 is missing. This installs it in $own, and nowhere else:" >&2
    echo "$fetch https://dot.net/v1/dotnet-install.sh | bash -s -- --channel 10.0" >&2
    return 1
}

# The packages that are missing among the rows of the argument.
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
        echo "Some packages of the system are missing. This installs them:" >&2
        echo "sudo apt-get update && sudo apt-get install -y --no-install-recommends $missing" >&2
        return 1
    fi

    echo "Installing $missing"
    # A new system often updates itself just now.
    local apt=(apt-get -o DPkg::Lock::Timeout=300)
    # One source that can't be reached may have nothing to do with these.
    "${apt[@]}" update -qq </dev/null || true
    if ! missing=$(DEBIAN_FRONTEND=noninteractive "${apt[@]}" install -y --no-install-recommends $missing </dev/null 2>&1); then
        echo "$missing" >&2
        return 1
    fi
}

game_name() { dotnet msbuild desktop -getProperty:Product -nologo; }

# A project with all that it needs, as players get it.
build() { dotnet msbuild "$1" -restore -property:Configuration=Release -verbosity:quiet -nologo "${@:2}"; }
