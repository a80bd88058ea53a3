namespace Kestrun.Server;

/// <summary>Where the servers were started from. They may outlive it, and go on all the same.</summary>
internal static class Terminal
{
    public static void Tell(string text)
    {
        try
        {
            Console.Error.WriteLine(text);
        }
        catch (IOException)
        {
            // Nobody reads there any more.
        }
    }
}
