[assembly: CollectionBehavior(DisableTestParallelization = true)] // a game is one set of statics
