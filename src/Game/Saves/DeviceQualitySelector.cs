namespace Kestrava.Game.Saves;

/// <summary>The initial graphics preset on phones. Other machines do not report their graphics card, so the first minute of play decides there.</summary>
public static class DeviceQualitySelector
{
    public const int LiteQuality = 0, BaseQuality = 1, PlusQuality = 2, ProQuality = 3;

    const int LiteRamMb = 3000, BaseRamMb = 5000, ProAndroidRamMb = 8000, ProIosRamMb = 6000;
    const int BaseCoreCount = 4, ProAndroidCoreCount = 8, ProIosCoreCount = 6;
    const long Megabyte = 1 << 20;

    public static int GetRecommendedQuality(int fallbackQuality) => OperatingSystem.IsIOS() || OperatingSystem.IsAndroid()
        ? ClassifyMobile((int)(GC.GetGCMemoryInfo().TotalAvailableMemoryBytes / Megabyte), Environment.ProcessorCount, OperatingSystem.IsIOS())
        : fallbackQuality;

    /// <param name="systemMemoryMb">0 when it is not known</param>
    public static int ClassifyMobile(int systemMemoryMb, int processorCount, bool isIos)
    {
        if (systemMemoryMb > 0 && systemMemoryMb <= LiteRamMb) return LiteQuality;
        if (systemMemoryMb > 0 && systemMemoryMb <= BaseRamMb || processorCount is >= 1 and <= BaseCoreCount) return BaseQuality;
        var (cores, memory) = isIos ? (ProIosCoreCount, ProIosRamMb) : (ProAndroidCoreCount, ProAndroidRamMb);
        return processorCount >= cores && systemMemoryMb >= memory ? ProQuality : PlusQuality;
    }
}
