global using System.Numerics;
global using Kestrava.Engine;
global using Kestrava.Engine.Objects;
global using Kestrava.Engine.Time;

[assembly: CollectionBehavior(DisableTestParallelization = true)] // the engine is one set of statics
