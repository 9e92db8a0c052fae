@echo off
rem Builds the game, makes its content and starts it. What stands behind goes to the game: play.cmd --help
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
rem 128 MB of new things between two clean-ups of the memory, as in play
set DOTNET_GCgen0size=0x8000000
rem The game's own program looks for .NET only where its installer puts it.
for %%d in (dotnet.exe) do set "DOTNET_ROOT=%%~dp$PATH:d"
rem With words behind it, this window stays and shows what the game says.
if "%~1"=="" (start "" src\Desktop\bin\Release\net10.0\Kestrava.exe) else dotnet src\Desktop\bin\Release\net10.0\Kestrava.dll %*
