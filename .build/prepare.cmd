@echo off
rem What play.cmd, serve.cmd and test.cmd share: the build and the baked content, all of it or only the steps that are named.
dotnet --version >nul 2>nul
if not %errorlevel%==0 (
  echo Kestrava needs the .NET 10 SDK: install it from https://dot.net, then start this again.
  exit /b 1
)
echo Building
dotnet build Kestrava.slnx -c Release --nologo -v quiet "-clp:ErrorsOnly;NoSummary"
if not %errorlevel%==0 (
  echo The build failed.
  exit /b 1
)
echo Making the content
dotnet src\Baker\bin\Release\net10.0\Kestrava.Baker.dll %*
if not %errorlevel%==0 (
  echo The content could not be made.
  exit /b 1
)
