namespace Kestrun.Server;

/// <summary>The terminal in which the servers were started. They keep running when it is closed.</summary>
internal static class Terminal
{
    public static void WriteLine(string text)
    {
        try
        {
            Console.Error.WriteLine(text);
        }
        catch (IOException)
        {
            // The terminal was closed.
        }
    }
}
