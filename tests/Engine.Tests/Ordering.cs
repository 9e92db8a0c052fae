[assembly: CollectionBehavior(DisableTestParallelization = true)] // the engine lives in static fields
