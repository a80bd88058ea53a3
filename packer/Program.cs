using Engine;

namespace Kestrun.Packer;

internal static class Program
{
    private const string USAGE = """
        usage: packer [--update] [--keys DIR] CONTENT OUT
        Packs the game's files in CONTENT. Creates the package for players and the folder for the web server in OUT.
          --update  publish an update for installed games, and leave the package as it is
          --keys    the folder of the keys for encryption and updates (default: in your user data)
        """;

    private static int Main(string[] args)
    {
        bool isUpdate = args is ["--update", ..];
        if (isUpdate)
            args = args[1..];
        string keys = Path.Combine(App.ServerPath, "keys");
        if (args is ["--keys", var folder, ..])
        {
            keys = folder;
            args = args[2..];
        }
        if (args is not [var content, var output])
        {
            Console.Error.WriteLine(USAGE);
            return 2;
        }
        PackResult result;
        try
        {
            PackResult scripts = LuaCheck.Run(content);
            PackProblem[] problems = [.. RequiredFiles.FindMissing(content), .. scripts.Problems];
            result = problems.Length > 0
                ? PackResult.FromProblems(problems)
                : Publisher.Publish(content, output, isUpdate, keys);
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
