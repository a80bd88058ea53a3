namespace Kestrun.Packer;

/// <summary>Finds out whether the content has the files without which no game starts.</summary>
public static class RequiredFiles
{
    /// <summary>The asset names of the files, their paths in the content, and what they are for.</summary>
    private static readonly (string Name, string Path, string Purpose)[] mFiles =
    [
        ("Main.lua", "scripts/Main.lua", "the game runs this script first"),
        ("Assets/Scene/loading.scene", "scene/loading.scene", "the game opens this scene first"),
        ("Assets/Scene/login.scene", "scene/login.scene", "the game opens this scene for the login"),
        ("Assets/Scene/LevelsACreate.scene", "scene/LevelsACreate.scene", "players choose and create their heroes in this scene"),
    ];

    /// <summary>Returns a problem for each file that is missing, or whose name has other upper and lower case.</summary>
    public static List<PackProblem> FindMissing(string content)
    {
        var problems = new List<PackProblem>();
        HashSet<string> names = [.. ContentTree.ListFiles(content).Select(file => file.Name)];
        foreach ((string name, string path, string purpose) in mFiles)
        {
            if (names.Contains(name))
                continue;
            string? similar = names.FirstOrDefault(other => other.Equals(name, StringComparison.OrdinalIgnoreCase));
            string problem = similar is null ? "is missing" : "must have exactly this name, with the same upper and lower case";
            problems.Add(new(Path.Combine(content, path), "", $"{problem}; {purpose}"));
        }
        return problems;
    }
}
