namespace Kestrun.Packer;

internal static class Program
{
    private const string USAGE = """
        usage: packer [--update] CONTENT OUT
        Makes the game's package and the content server's folder below OUT.
          --update  leave the package as it is, so that it can bring itself up to date
        """;

    private static int Main(string[] args)
    {
        bool isUpdate = args is ["--update", ..];
        if ((isUpdate ? args[1..] : args) is not [var content, var output])
        {
            Console.Error.WriteLine(USAGE);
            return 2;
        }
        PackResult result;
        try
        {
            result = Publisher.Publish(content, output, isUpdate);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            result = PackResult.Refuse(new PackProblem(output, "", e.Message));
        }
        foreach (PackProblem problem in result.Problems)
            Console.Error.WriteLine(problem);
        if (result.Problems.Count > 0)
            return 1;
        Console.WriteLine($"{result.Bundles.Count} bundles, {result.Written.Count} written");
        return 0;
    }
}
