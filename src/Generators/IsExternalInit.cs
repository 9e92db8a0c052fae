namespace System.Runtime.CompilerServices;

/// <summary>Records need it, and the old framework on which compiler extensions run lacks it.</summary>
static class IsExternalInit;
