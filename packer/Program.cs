using Engine;

namespace Kestrun.Packer;

internal static class Program
{
    private const string USAGE = """
        usage: packer [--update] [--keys DIR] CONTENT OUT
        Makes the game's package and the content server's folder below OUT.
          --update  leave the package as it is, so that it can bring itself up to date
          --keys    where the keys of all versions lie, if not in the user's data
        """;

    private static int Main(string[] args)
    {
        bool isUpdate = args is ["--update", ..];
        if (isUpdate)
            args = args[1..];
        string keys = Path.Combine(App.ServerPath, "keys");
        if (args is ["--keys", var folder, ..])
            (keys, args) = (folder, args[2..]);
        if (args is not [var content, var output])
        {
            Console.Error.WriteLine(USAGE);
            return 2;
        }
        PackResult result;
        try
        {
            PackResult scripts = LuaCheck.Run(content);
            result = scripts.Problems.Count > 0 ? scripts : Publisher.Publish(content, output, isUpdate, keys);
            result = result with { Warnings = [.. scripts.Warnings, .. result.Warnings] };
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            result = PackResult.FromProblems(new PackProblem(output, "", e.Message));
        }
        foreach (PackProblem problem in result.Problems)
            Console.Error.WriteLine(problem);
        if (result.Problems.Count > 0)
            return 1;
        foreach (PackProblem warning in result.Warnings)
            Console.Error.WriteLine($"Warning: {warning}");
        Console.WriteLine($"{result.Bundles.Count} bundles, {result.Written.Count} written");
        return 0;
    }
}
