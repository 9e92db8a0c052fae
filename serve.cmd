@echo off
rem Builds and starts the server for accounts and rooms. Options are passed on to it: serve.cmd --help
setlocal
cd /d "%~dp0"
if "%~1"=="--help" (
  type src\Server\Settings.txt
  exit /b 0
)
call .build\prepare.cmd "src\Server src\Baker" rooms
if %errorlevel%==0 dotnet src\Server\bin\Release\net10.0\Kestrava.Server.dll %*
if not %errorlevel%==0 pause
