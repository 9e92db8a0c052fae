@echo off
rem Builds the server and starts it: accounts, and the rooms in which players meet. What stands behind goes to the server: serve.cmd --help
setlocal
cd /d "%~dp0"
if "%~1"=="--help" (
  type src\Server\Settings.txt
  exit /b 0
)
call .build\prepare.cmd "src\Server src\Baker" rooms
if %errorlevel%==0 dotnet src\Server\bin\Release\net10.0\Kestrava.Server.dll %*
if not %errorlevel%==0 pause
