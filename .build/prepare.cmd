@echo off
rem Shared by play.cmd, serve.cmd and test.cmd. prepare.cmd PROJECTS [STEP]: builds, then makes all content or that of one step.
rem skip what the SDK does on its first start: a welcome message, a web certificate and a workload check
set DOTNET_NOLOGO=1
set DOTNET_GENERATE_ASPNET_CERTIFICATE=0
set DOTNET_SKIP_WORKLOAD_INTEGRITY_CHECK=1
dotnet --version >nul 2>nul
if not %errorlevel%==0 (
  echo Kestrava needs the .NET 10 SDK: install it from https://dot.net, then try again.
  exit /b 1
)
if exist src\Engine\bin (echo Building) else echo Building: with the content, this takes some minutes the first time
for %%p in (%~1) do dotnet msbuild %%p -restore -p:Configuration=Release -nologo -v:quiet -clp:ErrorsOnly -nodeReuse:false || (
  echo The build failed.
  exit /b 1
)
echo Making the content
dotnet src\Baker\bin\Release\net10.0\Kestrava.Baker.dll %~2
if not %errorlevel%==0 (
  echo The content could not be made.
  exit /b 1
)
