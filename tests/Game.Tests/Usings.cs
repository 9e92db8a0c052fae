global using System.Numerics;
global using Kestrava.Engine;
global using Kestrava.Engine.Objects;
global using Kestrava.Engine.Time;

[assembly: CollectionBehavior(DisableTestParallelization = true)] // engine and game are one set of statics
