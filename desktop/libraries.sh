# Sourced by ./play and ./test: looks for the system libraries that the client loads at run time, and installs the
# missing ones with apt where it may.

# What to look for, and the Debian package that has it.
LIBRARIES="
libGL.so.1       libgl1
libX11.so.6      libx11-6
libXcursor.so.1  libxcursor1
libXi.so.6       libxi6
libXinerama.so.1 libxinerama1
libXrandr.so.2   libxrandr2
libasound.so.2   libasound2
liblua5.3.so.0   liblua5.3-0
lua/5.3/cjson.so lua-cjson
lua/5.3/lpeg.so  lua-lpeg
dri/swrast_dri.so libgl1-mesa-dri
"

# The Debian packages that are missing among the rows "file package" of the argument.
missing_packages() {
    local file package
    while read -r file package; do
        [ -n "$file" ] || continue
        compgen -G "/usr/lib/$file" >/dev/null || compgen -G "/usr/lib/*/$file" >/dev/null ||
            compgen -G "/usr/bin/$file" >/dev/null || echo "$package"
    done <<<"$1"
}

# Newer systems call some packages otherwise.
packages_of_this_system() {
    local package
    for package in $1; do
        if [ -n "$(apt-cache search --names-only "^${package}t64\$" 2>/dev/null)" ]; then package="${package}t64"; fi
        echo "$package"
    done
}

need_libraries() {
    if ! command -v dotnet >/dev/null; then
        echo "The .NET SDK 10 is missing: https://dotnet.microsoft.com/download" >&2
        return 1
    fi
    [ "$(uname)" = Linux ] || return 0

    local missing
    missing=$(missing_packages "$1")
    [ -n "$missing" ] || return 0
    if [ "$(id -u)" != 0 ] || ! command -v apt-get >/dev/null; then
        echo "Some system libraries are missing. Install them with: sudo apt-get install" \
            $(packages_of_this_system "$missing") >&2
        return 1
    fi

    echo "Installing" $missing
    apt-get update -qq </dev/null
    DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends \
        $(packages_of_this_system "$missing") </dev/null >/dev/null
}
