# Shared by ./play, ./serve and ./test: installs missing tools, builds the code, makes the content.

step() { printf '\033[1m%s\033[0m\n' "$*" >&2; }
stop() { echo "$*" >&2; exit 1; }

# answer FILE OPTIONS: FILE lists the valid options. Unknown ones are rejected before the build, which takes time.
answer() {
  local file=$1 word
  for word in "${@:2}"; do
    case $word in
      --help | -h) cat "$file"; exit 0 ;;
      --*) grep -q -- "^${word%%=*} " "$file" || { echo "\"$word\" was not understood."; cat "$file"; exit 2; } >&2 ;;
    esac
  done
}

# skip what the SDK does on its first start: a welcome message, a web certificate and a workload check
export DOTNET_NOLOGO=1 DOTNET_GENERATE_ASPNET_CERTIFICATE=0 DOTNET_SKIP_WORKLOAD_INTEGRITY_CHECK=1

command -v dotnet >/dev/null && dotnet --list-sdks | grep -q '^10\.' ||
  stop "Kestrava needs the .NET 10 SDK: install it from https://dot.net, then try again."

# install DEBIAN-PACKAGES FEDORA-PACKAGES ARCH-PACKAGES
install() {
  local as_root=() names
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  [ -t 0 ] || [ "$(id -u)" = 0 ] || as_root=(sudo -n) # without a terminal nobody can type a password
  if command -v apt-get >/dev/null; then names=$1; set -- apt-get install -y -qq
  elif command -v dnf >/dev/null; then names=$2; set -- dnf install -y -q
  elif command -v pacman >/dev/null; then names=$3; set -- pacman -S --noconfirm --needed
  else stop "Please install $1 with this system's package manager, then try again."; fi
  step "Installing $names"
  "${as_root[@]}" true 2>/dev/null || stop "Please run this as an administrator, then try again:
  $* $names"
  { [ "$1" != apt-get ] || "${as_root[@]}" apt-get update -qq; } >/dev/null 2>&1
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive "$@" $names >/dev/null 2>&1 || stop "This command failed. Please fix the cause, then try again:
  $* $names"
}

# on Debian, only root has ldconfig in its path
has_library() { PATH=$PATH:/usr/sbin:/sbin ldconfig -p 2>/dev/null | grep -q "$1"; }
has_driver() { compgen -G '/usr/lib*/dri/*' >/dev/null || compgen -G '/usr/lib/*/dri/*' >/dev/null; }

need_graphics() {
  [ "$(uname)" = Linux ] || return 0
  has_library libGL.so.1 && has_library libfontconfig.so.1 && has_driver ||
    install "libgl1 libgl1-mesa-dri fontconfig" "mesa-libGL mesa-dri-drivers fontconfig" "mesa fontconfig"
}

# The game includes fonts for most languages, but not for these. It also runs without them, so this asks only once.
need_letters() {
  [ "$(uname)" = Linux ] && [ ! -e artifacts/letters ] || return 0
  mkdir -p artifacts && touch artifacts/letters
  has_letters 0915 || (install fonts-lohit-deva lohit-devanagari-fonts noto-fonts) || echo "The game will run, but cannot show Hindi text."
  has_letters 65E5 || (install fonts-wqy-microhei wqy-microhei-fonts wqy-microhei) || echo "The game will run, but cannot show Chinese and Japanese text."
  return 0
}
has_letters() { fc-list ":charset=$1" 2>/dev/null | grep -q .; }

need_virtual_screen() {
  [ "$(uname)" = Linux ] || return 0
  command -v Xvfb >/dev/null && command -v xdotool >/dev/null ||
    install "xvfb xdotool" "xorg-x11-server-Xvfb xdotool" "xorg-server-xvfb xdotool"
}

# build PROJECTS [STEP]: builds, then makes all content or that of one step. Idle build processes would keep a gigabyte of memory, so they are turned off.
build() {
  [ -d src/Engine/bin ] && step "Building" || step "Building: with the content, this takes some minutes the first time"
  for project in $1; do # msbuild directly, because "dotnet build" prints a summary for each project
    dotnet msbuild "$project" -restore -p:Configuration=Release -nologo -v:quiet -clp:ErrorsOnly -nodeReuse:false || stop "The build failed."
  done
  step "Making the content"
  dotnet src/Baker/bin/Release/net10.0/Kestrava.Baker.dll "${@:2}" || stop "The content could not be made."
}
