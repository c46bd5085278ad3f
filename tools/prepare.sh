# Sourced by run, test and .ci/run: installs Debian or Ubuntu packages that are missing.

build_packages="g++ cmake ninja-build ccache pkg-config ca-certificates dpkg-dev
    libcups2-dev liblcms2-dev libjpeg-dev libtbb-dev libsqlite3-dev zlib1g-dev
    qt6-base-dev libgl-dev libxcb1-dev qt6-translations-l10n"
# The last three are the screen on which tests use the program.
test_packages="libgtest-dev xvfb openbox xdotool"
# Other programs that tests compare with, and a printing system. A test whose program is missing is
# skipped.
comparison_packages="libtiff-tools imagemagick libvips-tools libimage-exiftool-perl jpeginfo
    libjpeg-turbo-progs liblcms2-utils colord-data icc-profiles-free libgs-common
    fonts-droid-fallback ghostscript poppler-utils qpdf locales
    cups cups-client cups-filters"

# Answers the packages of the list that are not installed, neither themselves nor as a name that an
# installed package provides.
missing_packages() {
    installed=$(dpkg-query -W -f='${db:Status-Status} ${Package}, ${Provides}\n' |
        sed -n 's/([^)]*)//g; s/^installed //p' | tr -s ', \n' ' ')
    for package in "$@"; do
        case " $installed " in
            *" $package "*) ;;
            *) echo "$package" ;;
        esac
    done
}

install_packages() {
    if ! command -v dpkg-query >/dev/null; then
        echo "This machine has no Debian packages. Please install by hand: $*" >&2
        return
    fi
    missing=$(missing_packages "$@")
    [ -z "$missing" ] && return
    echo "Installing, which can take some minutes:" $missing
    as_root=
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "Please install as root:" $missing >&2; exit 1; }
        as_root=sudo
    fi
    $as_root apt-get -q update >/dev/null || true
    # shellcheck disable=SC2086
    $as_root env DEBIAN_FRONTEND=noninteractive \
        apt-get -qy install --no-install-recommends $missing >/dev/null
}

# configure_preset NAME [OPTIONS of cmake...]
configure_preset() {
    mkdir -p build
    cmake --preset "$@" >"build/configure-$1.log" 2>&1 || {
        cat "build/configure-$1.log"
        return 1
    }
}
