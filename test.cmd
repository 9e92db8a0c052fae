@echo off
rem Builds everything and runs the tests. test.cmd Engine runs one project: Engine, Server or Game.
rem The tests in Play need a virtual screen, which only Linux has.
setlocal
cd /d "%~dp0"
call .build\prepare.cmd Kestrava.slnx
if not %errorlevel%==0 exit /b 1
set projects=%*
if "%~1"=="" set projects=Engine Server Game
set failed=0
for %%p in (%projects%) do (
  echo Testing %%p
  dotnet test tests\%%p.Tests\%%p.Tests.csproj -c Release --no-build --nologo -v quiet --logger "console;verbosity=minimal" --blame-hang-timeout 10m --blame-hang-dump-type none
  if errorlevel 1 set failed=1
)
exit /b %failed%
