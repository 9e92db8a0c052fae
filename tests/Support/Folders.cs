namespace Kestrava.Tests;

static class Folders
{
    const int Tries = 40, Pause = 50; // ms

    /// <summary>Removes the folder of a game that just ended. Its last save may still be on the way to the disk, so this tries again.</summary>
    public static void Remove(string folder)
    {
        for (int tries = 1; Directory.Exists(folder); tries++)
            try
            {
                Directory.Delete(folder, recursive: true);
            }
            catch (IOException) when (tries < Tries)
            {
                Thread.Sleep(Pause);
            }
    }
}
