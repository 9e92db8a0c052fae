@echo off
rem Builds the game and its content, then starts it. Options are passed on to the game: play.cmd --help
setlocal
cd /d "%~dp0"
if "%~1"=="--help" (
  type src\Desktop\Options.txt
  exit /b 0
)
call .build\prepare.cmd "src\Desktop src\Baker"
if not %errorlevel%==0 (
  pause
  exit /b 1
)
rem Allocate 128 MB before each garbage collection, as in ./play
set DOTNET_GCgen0size=0x8000000
rem Kestrava.exe looks for .NET only where the .NET installer puts it.
for %%d in (dotnet.exe) do set "DOTNET_ROOT=%%~dp$PATH:d"
rem With options, this window stays open and shows the game's output.
if "%~1"=="" (start "" src\Desktop\bin\Release\net10.0\Kestrava.exe) else dotnet src\Desktop\bin\Release\net10.0\Kestrava.dll %*
