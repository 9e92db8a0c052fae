/*
 * Rebuilds what has gone stale, by comparing a hash over a step's inputs with the one that its
 * last successful run left in a stamp file. Run picks the steps, starts a task for each and lets
 * it wait for the earlier steps whose output it reads. The tasks call Make, which turns a failure
 * into a message and false, and Run turns those results into the exit code.
 */
using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using Kestrava.Game.Catalogues;

namespace Kestrava.Baker;

/// <summary>One kind of content: the name of its folder, how it is made, and the files and folders that it is made from.</summary>
public sealed record BakeStep(string Name, Action<BakeOutput> Make, params string[] Inputs);

/// <summary>Rebuilds the content whose inputs have changed.</summary>
public static class Bake
{
    const string ContentFolder = "artifacts/content", StampFile = ".stamp";

    /// <summary>Makes the steps that are named, or all; returns the exit code.</summary>
    public static int Run(string[] names, BakeStep[] steps)
    {
        if (names.FirstOrDefault(name => steps.All(step => step.Name != name)) is { } unknown)
        {
            Console.Error.WriteLine($"There is no step \"{unknown}\". The steps are: {string.Join(", ", steps.Select(step => step.Name))}");
            return 1;
        }
        string root = FindRepository();
        var running = new Dictionary<string, Task<bool>>();
        // A step waits only for steps that stand before it in the array, so a producer must
        // precede its readers. A producer that was not named is not started; its folder is then
        // read as it lies on the disk.
        foreach (var step in steps.Where(step => names.Length == 0 || names.Contains(step.Name)))
        {
            Task<bool>[] before = [.. running.Where(other => ReadsFrom(step, other.Key)).Select(other => other.Value)];
            // If a step that was waited for has failed, this one is not made and counts as failed
            // too.
            running[step.Name] = Task.Run(async () => (await Task.WhenAll(before)).All(made => made) && Make(step, root));
        }
        return Task.WhenAll(running.Values).Result.All(made => made) ? 0 : 1;
    }

    /// <summary>
    /// The closing slash keeps apart names that begin alike: the input artifacts/content/carsets is
    /// no output of a step called cars.
    /// </summary>
    static bool ReadsFrom(BakeStep step, string other) =>
        step.Inputs.Any(input => $"{input}/".StartsWith($"{ContentFolder}/{other}/", StringComparison.Ordinal));

    static bool Make(BakeStep step, string root)
    {
        string folder = Path.Combine(root, ContentFolder, step.Name), stamp = Path.Combine(folder, StampFile);
        try
        {
            string inputs = HashOf(step.Inputs, root);
            if (File.Exists(stamp) && File.ReadAllText(stamp) == inputs) return true;
            if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
            Directory.CreateDirectory(folder);
            long start = Stopwatch.GetTimestamp();
            step.Make(new BakeOutput(step.Name, root, folder));
            // The old stamp went with the folder and the new one comes last, so a step that breaks
            // off has none and runs again next time. Its hash dates from before the making: an
            // input edited meanwhile also leads to a new run.
            File.WriteAllText(stamp, inputs);
            Console.WriteLine($"  {step.Name}: {Stopwatch.GetElapsedTime(start).TotalSeconds:0.0} s");
            return true;
        }
        catch (Exception fault)
        {
            var cause = fault;
            while (cause.InnerException is { } inner) cause = inner; // on a full disk many files fail at once
            Console.Error.WriteLine($"  {step.Name} failed: {(cause is TableException or IOException ? cause.Message : fault)}");
            return false;
        }
    }

    /// <summary>A hash over the names and contents of all files under the inputs.</summary>
    static string HashOf(string[] inputs, string root)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (string input in inputs)
        {
            string path = Path.Combine(root, input);
            string[] files = File.Exists(path) ? [path] : Directory.GetFiles(path, "*", SearchOption.AllDirectories);
            // Sorted, because the system promises no order and another order would give another
            // hash.
            foreach (string file in files.Order(StringComparer.Ordinal))
            {
                // The path is relative, so that a moved repository keeps its hashes while a
                // renamed file changes them.
                hash.AppendData(Encoding.UTF8.GetBytes(Path.GetRelativePath(root, file)));
                hash.AppendData(SHA256.HashData(File.ReadAllBytes(file)));
            }
        }
        return Convert.ToHexString(hash.GetHashAndReset());
    }

    static string FindRepository()
    {
        for (var folder = new DirectoryInfo(AppContext.BaseDirectory); folder is not null; folder = folder.Parent)
            if (File.Exists(Path.Combine(folder.FullName, "Kestrava.slnx"))) return folder.FullName;
        throw new DirectoryNotFoundException($"The baker must lie inside the repository, but runs in {AppContext.BaseDirectory}");
    }
}
