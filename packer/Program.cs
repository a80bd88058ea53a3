namespace Kestrun.Packer;

internal static class Program
{
    private const string USAGE = "usage: packer CONTENT OUT\nTurns the content folder into bundles in the folder OUT.";

    private static int Main(string[] args)
    {
        if (args is not [var content, var output])
        {
            Console.Error.WriteLine(USAGE);
            return 2;
        }
        PackResult result = ContentPacker.Pack(content, output);
        foreach (PackProblem problem in result.Problems) Console.Error.WriteLine(problem);
        if (result.Problems.Count > 0) return 1;
        Console.WriteLine($"{result.Bundles.Count} bundles, {result.Written.Count} written");
        return 0;
    }
}
