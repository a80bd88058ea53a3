namespace Kestrun.Server;

internal static class Program
{
    private static int Main(string[] args)
    {
        Console.Error.WriteLine($"unknown arguments: {string.Join(' ', args)}");
        return 2;
    }
}
