@echo off
rem What play.cmd, serve.cmd and test.cmd share: prepare.cmd PROJECTS [STEP] builds them and makes all content, or only what one step makes.
rem nothing that the SDK does at its own first start: a greeting, a certificate for web pages, a look after parts that nobody has
set DOTNET_NOLOGO=1
set DOTNET_GENERATE_ASPNET_CERTIFICATE=0
set DOTNET_SKIP_WORKLOAD_INTEGRITY_CHECK=1
dotnet --version >nul 2>nul
if not %errorlevel%==0 (
  echo Kestrava needs the .NET 10 SDK: install it from https://dot.net, then start this again.
  exit /b 1
)
echo Building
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
